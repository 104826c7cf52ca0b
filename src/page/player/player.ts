import type { DesktopBridge } from '#shared/bridge/table'
import type { DropHandle } from '#shared/media/bridge'
import type { Observable } from '#shared/observable'
import { Scope } from '#shared/scope'
import { PlaybackCapacity } from '../audio/capacity'
import { playbackClock } from '../audio/clock'
import { PausedSeekPositions } from '../audio/decks/paused-positions'
import { LoopFiles } from '../audio/decoders/loop-file'
import { type AudioEngine, createAudioEngine } from '../audio/engine'
import type { MonitorSettingsService } from '../audio/monitor/settings'
import type { OutputDevices } from '../audio/outputs/devices'
import type { EditingOps } from '../editing/ops'
import type { AudioHost, MidiHost, PageEnv } from '../env'
import { createImports } from '../media/import/import-commands'
import { createPlayableAudioChecks } from '../media/playable-audio'
import { createWaveforms } from '../media/waveforms'
import { createCommands } from './commands/commands'
import { createDisplay, type PlayerDisplay } from './commands/display'
import { createLocating } from './commands/locate'
import { createOpening } from './commands/opening'
import { createSelection } from './commands/selection'
import { createShortcuts } from './commands/shortcuts'
import { createView, followSoundRules } from './commands/view'
import { createWindowCommands } from './commands/window'
import type { PlayerCore } from './core/core'
import { createDerived, type PlayerDerived } from './core/derived'
import { behindDoors, joinOperations } from './core/door'
import { Entries } from './core/entries'
import { Guards } from './core/guards'
import { initialState, newMemory } from './core/initial-state'
import { createLibraryIndex, type LibraryIndex } from './core/library-index'
import { Moments } from './core/moments'
import { createNotices } from './core/notices'
import type { PlayerFace, PlayerOps } from './core/ops'
import type { PlayerState } from './core/state'
import { createStore, type Store } from './core/store'
import { createChase } from './decks/chase'
import { createCuePoints } from './decks/cue-points'
import { createDecks } from './decks/decks'
import { createDepartures } from './decks/departures'
import { decksTakeLoop, letDecksFollowCards } from './decks/live-decks'
import { publishPositions } from './decks/positions'
import { createSessions, keepRecordsRight, occupiedPlaces } from './decks/sessions'
import { createStops } from './decks/stop'
import { createFollowing, type Following } from './following/following'
import { createSoundRules, FollowingState, type SoundRules } from './following/state'
import { createImportHost } from './import-host'
import { createAdvance } from './order/advance'
import { createNavigation } from './order/navigation'
import { createScheduledRun } from './order/scheduled-run'
import { createSequences } from './order/sequence'
import { createMonitor } from './outputs/monitor'
import { followOutputs, reportPlayback } from './outputs/outputs'
import { createVolume } from './outputs/volume'
import { createMoving, followDataMove } from './shows/data-move'
import { createLibraryEdits } from './shows/library-edits'
import { createRestore } from './shows/restore'
import { createSaving } from './shows/saving'
import { createShowSwitch, dropUnseenWaveforms } from './shows/show-switch'
import { createGroup } from './starting/group'
import { createMarkerLinks } from './starting/marker-links'
import { checkAhead, tidyAfterCards } from './starting/playback-lists'
import { createSlowStarts } from './starting/slow-starts'
import { createStart } from './starting/start'
import { recoverDetails } from './upkeep/detail-recovery'
import { createMediaCollection } from './upkeep/media-upkeep'
import { createWaveformUpkeep } from './upkeep/waveform-upkeep'

export interface PlayerHost {
  readonly audio: AudioHost
  readonly midi: MidiHost
  readonly env: PageEnv
  /** Absent in an ordinary browser. */
  readonly desktop: DesktopBridge | undefined
}

/** What views and subjects get of the Player. Decks and working memory stay inside. */
export interface Player {
  readonly store: Store<PlayerState>
  /** What is read out of the state. */
  readonly derived: PlayerDerived & PlayerDisplay
  readonly library: LibraryIndex
  readonly ops: PlayerFace
  readonly guards: Guards
  /** For whoever lets this computer follow another one. */
  readonly following: Following
  /** How everything sounds now: by the operator's preferences, or as the leading computer says. */
  readonly soundRules: Observable<SoundRules>
  readonly moments: Pick<Moments, 'on'>
  readonly endings: PlayerCore['endings']
  readonly lastTries: PlayerCore['lastTries']
  readonly pins: PlayerCore['pins']
  readonly outputs: OutputDevices
  readonly audioChecks: PlayerCore['audioChecks']
  readonly engine: Omit<AudioEngine, 'decks'>
  readonly env: PageEnv
  /** Absent in an ordinary browser. */
  readonly desktop: DesktopBridge | undefined
  readonly platform: string
  /** Ends with the window. */
  readonly scope: Scope
}

interface Subjects {
  /** Looks into a show package that was dropped on the window. */
  readonly openPackage: (handle: DropHandle) => void
  readonly monitorSettings: MonitorSettingsService
  /** What the operator does to the cards joins the Player's operations. */
  readonly createEditing: (player: Player) => EditingOps
}

export function createPlayer(
  { audio, env, desktop }: Omit<PlayerHost, 'midi'>,
  { monitorSettings, createEditing, openPackage }: Subjects,
): Player {
  const scope = new Scope()
  scope.add(() => monitorSettings.dispose())
  const store = createStore(initialState(), env)
  scope.add(() => store.dispose())
  const engine = createAudioEngine({
    audio,
    env,
    outputOpened: () => void desktop?.ombrixDesktop.raiseSound().catch(() => {}),
    outputLost: () => core.outputs.refresh(),
  })
  scope.add(() => engine.teardown())
  const memory = newMemory()
  const moving = createMoving()
  const capacity = new PlaybackCapacity(
    () => occupiedPlaces({ engine, memory }),
    createSlowStarts({ env, store, scope }),
  )
  // Whoever still waits to start gives up with the window.
  scope.add(() => capacity.cancel())
  const platform = desktop?.ombrixDesktop.platform ?? 'web'
  const following = new FollowingState()

  const base = {
    audio,
    env,
    desktop,
    store,
    memory,
    library: createLibraryIndex(store),
    guards: new Guards(() => store.set({ guardsRevision: store.get().guardsRevision + 1 })),
    moments: new Moments(),
    endings: new Entries<() => Promise<void>>(),
    lastTries: new Entries<() => Promise<string>>(),
    pins: new Entries<() => readonly string[]>(),
    moving,
    engine,
    loopFiles: new LoopFiles(desktop, (mediaId) => decksTakeLoop(core, mediaId)),
    clock: playbackClock,
    audioChecks: createPlayableAudioChecks({
      audio,
      env,
      desktop,
      playbackProfile: globalThis.navigator?.userAgent ?? '',
    }),
    waveforms: createWaveforms({ audio, env, desktop }),
    capacity,
    seeks: new PausedSeekPositions(),
    scope,
    following,
    soundRules: createSoundRules(env, following, scope),
    ops: {} as PlayerOps,
  }
  const core = { ...base, derived: createDerived(base), outputs: followOutputs(base, platform) }
  followDataMove(core, moving)

  const player: Player = {
    store,
    derived: { ...core.derived, ...createDisplay(core) },
    library: core.library,
    ops: core.ops,
    guards: core.guards,
    following: createFollowing(core),
    soundRules: core.soundRules,
    moments: core.moments,
    endings: core.endings,
    lastTries: core.lastTries,
    pins: core.pins,
    outputs: core.outputs,
    audioChecks: core.audioChecks,
    engine,
    env,
    desktop,
    platform,
    scope,
  }
  const { run: restore, ...restoreOps } = createRestore(core)
  const operations = joinOperations(
    createNotices(core),
    createView(core),
    createLibraryEdits(core),
    createSessions(core),
    restoreOps,
    createDecks(core),
    createDepartures(core),
    createCuePoints(core),
    createStart(core),
    createStops(core),
    createChase(core),
    createSelection(core),
    createOpening(core),
    createCommands(core),
    createLocating(core),
    createNavigation(core),
    createSequences(core),
    createAdvance(core),
    createScheduledRun(core),
    createGroup(core),
    createMarkerLinks(core),
    createMonitor(core, monitorSettings),
    createVolume(core),
    createShowSwitch(core),
    createShortcuts(core),
    createWindowCommands(core),
    createSaving(core),
    createMediaCollection(core),
    createWaveformUpkeep(core),
    createImports(createImportHost(core, openPackage)),
    createEditing(player),
  )
  Object.assign(core.ops, behindDoors(operations, core))

  followSoundRules(core)
  letDecksFollowCards(core)
  keepRecordsRight(core)
  tidyAfterCards(core)
  checkAhead(core)
  dropUnseenWaveforms(core)
  publishPositions(core)
  reportPlayback(core)
  recoverDetails(core)
  void restore()
  return player
}
