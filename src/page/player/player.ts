import type { DesktopBridge } from '#shared/bridge/table'
import type { AudioEngine } from '../audio/engine'
import type { AudioHost, PageEnv } from '../env'
import type { PlayerOps } from './ops'
import type { PlayerState } from './state'
import type { Store } from './store'

export interface PlayerHost {
  readonly audio: AudioHost
  readonly env: PageEnv
  /** Absent in an ordinary browser. */
  readonly desktop?: DesktopBridge
}

/** The window's one controller. Views draw its store and call its operations. */
export interface Player {
  readonly store: Store<PlayerState>
  readonly ops: PlayerOps
  readonly engine: AudioEngine
  dispose(): void
}

export declare function createPlayer(host: PlayerHost): Player
