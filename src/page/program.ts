import { createMonitorSettings } from './audio/monitor/settings'
import { createMidiActions } from './control/actions'
import { createControl } from './control/control'
import { forTwoDevices } from './control/two-devices'
import { recordCommands } from './diagnostics/playback'
import { createEditing } from './editing/editing'
import { createEditingState } from './editing/state'
import { createEditingViews } from './editing/views'
import { createOutputFx } from './effects/output-fx'
import { createTrackAudio } from './effects/track-audio'
import { createKeyboardCommands } from './keyboard/commands'
import { createLyrics } from './lyrics/lyrics'
import { createOnline } from './online/online'
import { createPackages, type Packages } from './packages/packages'
import { createPlayer, type PlayerHost } from './player/player'
import { createRecording } from './recording/recording'
import { createRemote, type Remote } from './remote/remote'
import { createSchedule } from './schedule/schedule'
import { createSongs } from './songs/songs'
import { createStage } from './stage/stage'
import { createSync } from './sync/sync'
import { createTimecode } from './timecode/timecode'

/**
 * Everything that outlives the drawing: the Player, and each subject under its own name. A subject that needs
 * another one gets it as its second argument, so this list also shows who stands on whom.
 */
export function createProgram(host: PlayerHost) {
  const monitorSettings = createMonitorSettings(host)
  const editing = createEditingState()
  const player = createPlayer(host, {
    monitorSettings,
    createEditing: (player) => createEditing(player, editing),
    openPackage: (handle) => void packages.pickShowPackage(handle),
  })
  const effects = createOutputFx(player)
  const { keys: commands, pads } = forTwoDevices(host.env, createKeyboardCommands(player, editing))
  const control = createControl(player, { midi: host.midi, run: createMidiActions(player, pads) })
  const timecode = createTimecode(player, { audio: host.audio, control })
  const trackAudio = createTrackAudio(player)
  const schedule = createSchedule(player)
  const packages: Packages = createPackages(player, { effects, schedule })
  recordCommands(player)
  const lyrics = createLyrics(player)
  const stage = createStage(player, { timecode, letPhonesIn: () => remote.letIn() })
  const remote: Remote = createRemote(player, { stage, lyrics, effects, timecode })
  return {
    monitorSettings,
    editing: createEditingViews(player, editing),
    commands,
    control,
    timecode,
    lyrics,
    online: createOnline(player),
    effects,
    trackAudio,
    packages,
    stage,
    remote,
    recording: createRecording(player, { audio: host.audio }),
    schedule,
    songs: createSongs(player),
    sync: createSync(player, { effects, lyrics, stage, editing }),
    // Last, so that the compiler refuses a subject with a name that the Player has already.
    ...player,
  }
}

/** What `usePlayer()` hands to the views. */
export type Program = ReturnType<typeof createProgram>
