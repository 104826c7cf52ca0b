import type { DesktopBridge } from '#shared/bridge/table'
import type { Observable } from '#shared/observable'
import type { Scope } from '#shared/scope'
import type { PlaybackCapacity } from '../../audio/capacity'
import type { PlaybackClock } from '../../audio/clock'
import type { OutputBus } from '../../audio/decks/deck'
import type { PausedSeekPositions } from '../../audio/decks/paused-positions'
import type { LoopFiles } from '../../audio/decoders/loop-file'
import type { AudioEngine } from '../../audio/engine'
import type { OutputDevices } from '../../audio/outputs/devices'
import type { AudioHost, PageEnv } from '../../env'
import type { PlayableAudioChecks } from '../../media/playable-audio'
import type { Waveforms } from '../../media/waveforms'
import type { FollowingState, SoundRules } from '../following/state'
import type { PlayerDerived } from './derived'
import type { Entries } from './entries'
import type { Guards } from './guards'
import type { LibraryIndex } from './library-index'
import type { Moments } from './moments'
import type { PlayerOps } from './ops'
import type { PlayerMemory, PlayerState } from './state'
import type { Store } from './store'

/** What every subject of the Player is made from. */
export interface PlayerBase {
  readonly audio: AudioHost
  readonly env: PageEnv
  readonly desktop: DesktopBridge | undefined
  readonly store: Store<PlayerState>
  readonly memory: PlayerMemory
  readonly library: LibraryIndex
  readonly guards: Guards
  readonly moments: Moments
  /** What ends by itself before the last save; it fails with the reason why the window must stay. */
  readonly endings: Entries<() => Promise<void>>
  /** Saves what could not be saved once more, behind the show; answers what would be lost, or nothing. */
  readonly lastTries: Entries<() => Promise<string>>
  /** Stored files that must not be collected, beside those of shows, decks and paused cards. */
  readonly pins: Entries<() => readonly string[]>
  /** True while the desktop side moves the project data and prepares its restart. */
  readonly moving: Observable<boolean>
  readonly engine: AudioEngine
  readonly loopFiles: LoopFiles
  readonly clock: PlaybackClock
  readonly audioChecks: PlayableAudioChecks
  readonly waveforms: Waveforms
  readonly capacity: PlaybackCapacity
  readonly seeks: PausedSeekPositions
  /** Ends with the window. */
  readonly scope: Scope
  /** Whether another computer leads this one. */
  readonly following: FollowingState
  /** How everything sounds now: by the operator's preferences, or as the leading computer says. */
  readonly soundRules: Observable<SoundRules>
  readonly ops: PlayerOps
}

export interface PlayerCore extends PlayerBase {
  readonly derived: PlayerDerived
  readonly outputs: OutputDevices
}

export const BUSES: readonly OutputBus[] = ['main', 'monitor']

/** The card that a bus is led by: next and previous, sequences and the transport go by it. */
export function primaryOf(state: PlayerState, bus: OutputBus): string | null {
  return bus === 'main' ? state.playingId : state.monitorPrimaryId
}
