import type { DesktopBridge } from '#shared/bridge/table'
import { Scope } from '#shared/scope'
import { PlaybackCapacity } from '../audio/capacity'
import { playbackClock } from '../audio/clock'
import { PausedSeekPositions } from '../audio/decks/paused-positions'
import { type AudioEngine, createAudioEngine } from '../audio/engine'
import { createMonitorSettings, type MonitorSettingsService } from '../audio/monitor/settings'
import type { OutputDevices } from '../audio/outputs/devices'
import { createEditing } from '../editing/editing'
import type { AudioHost, PageEnv } from '../env'
import { createImports } from '../media/import/import-commands'
import { createPlayableAudioChecks } from '../media/playable-audio'
import { createWaveforms } from '../media/waveforms'
import { createAdvance } from './advance'
import { createCommands } from './commands'
import { createMoving, followDataMove } from './data-move'
import { createDecks } from './decks'
import { createDerived, type PlayerDerived } from './derived'
import { recoverDetails } from './detail-recovery'
import { createDisplay, type PlayerDisplay } from './display'
import { createGroup } from './group'
import { Guards } from './guards'
import { createImportHost } from './import-host'
import { initialState, newMemory } from './initial-state'
import { createKeyboardCommands, type KeyboardCommands } from './keyboard'
import { createLibraryEdits } from './library-edits'
import { createLibraryIndex } from './library-index'
import { createMarkerLinks } from './marker-links'
import { createMediaCollection } from './media-upkeep'
import { createMonitor } from './monitor'
import { createNavigation } from './navigation'
import { createNotices } from './notices'
import type { PlayerOps } from './ops'
import { followOutputs, reportPlayback } from './outputs'
import { checkAhead, tidyAfterCards } from './playback-lists'
import { publishPositions } from './positions'
import { createRestore } from './restore'
import { createSaving } from './saving'
import { createSelection } from './selection'
import { createSessions, keepRecordsRight, occupiedPlaces } from './sessions'
import { createShortcuts } from './shortcuts'
import { createShowSwitch, dropUnseenWaveforms } from './show-switch'
import { createStart } from './start'
import type { PlayerState } from './state'
import { createStops } from './stop'
import { createStore, type Store } from './store'
import { createView, followPreferences } from './view'
import { createVolume } from './volume'
import { createWaveformUpkeep } from './waveform-upkeep'

export interface PlayerHost {
  readonly audio: AudioHost
  readonly env: PageEnv
  /** Absent in an ordinary browser. */
  readonly desktop?: DesktopBridge | undefined
}

/** The window's one controller. Views draw its store and call its operations. */
export interface Player {
  readonly store: Store<PlayerState>
  /** What views read out of the state. */
  readonly derived: PlayerDerived & PlayerDisplay
  readonly ops: PlayerOps
  readonly commands: KeyboardCommands
  readonly engine: AudioEngine
  readonly outputs: OutputDevices
  readonly monitorSettings: MonitorSettingsService
  /** What Escape closes before it stops the music; each answers whether it was open. */
  readonly escapes: Set<() => boolean>
  dispose(): void
}

export function createPlayer({ audio, env, desktop }: PlayerHost): Player {
  const scope = new Scope()
  const store = createStore(initialState(), env)
  scope.add(() => store.dispose())
  const engine = createAudioEngine({ audio, env })
  scope.add(() => engine.teardown())
  const memory = newMemory()
  const moving = createMoving()
  const capacity = new PlaybackCapacity(() => occupiedPlaces({ engine, memory }))
  // Whoever still waits to start gives up with the window.
  scope.add(() => capacity.cancel())
  const platform = desktop?.ombrixDesktop.platform ?? 'web'

  const base = {
    audio,
    env,
    desktop,
    store,
    memory,
    library: createLibraryIndex(store),
    guards: new Guards(),
    moving,
    escapes: new Set<() => boolean>(),
    engine,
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
    ops: {} as PlayerOps,
  }
  const core = { ...base, derived: createDerived(base), outputs: followOutputs(base, platform) }
  followDataMove(core, moving)

  const monitorSettings = createMonitorSettings({ desktop })
  scope.add(() => monitorSettings.dispose())
  const { run: restore, ...restoreOps } = createRestore(core)
  const ops = Object.assign(core.ops, {
    ...createNotices(core),
    ...createView(core),
    ...createLibraryEdits(core),
    ...createSessions(core),
    ...restoreOps,
    ...createDecks(core),
    ...createStart(core),
    ...createStops(core),
    ...createSelection(core),
    ...createCommands(core),
    ...createNavigation(core),
    ...createAdvance(core),
    ...createGroup(core),
    ...createMarkerLinks(core),
    ...createMonitor(core, monitorSettings),
    ...createVolume(core),
    ...createShowSwitch(core),
    ...createShortcuts(core),
    ...createSaving(core),
    ...createMediaCollection(core),
    ...createWaveformUpkeep(core),
    ...createImports(createImportHost(core)),
    ...createEditing(core),
  } satisfies PlayerOps)

  followPreferences(core)
  keepRecordsRight(core)
  tidyAfterCards(core)
  checkAhead(core)
  dropUnseenWaveforms(core)
  publishPositions(core)
  reportPlayback(core)
  recoverDetails(core)
  void restore()

  return {
    store,
    derived: { ...core.derived, ...createDisplay(core) },
    ops,
    commands: createKeyboardCommands(core),
    engine,
    outputs: core.outputs,
    monitorSettings,
    escapes: core.escapes,
    dispose: () => scope.dispose(),
  }
}
