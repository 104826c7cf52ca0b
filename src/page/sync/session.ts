import type { DesktopBridge } from '#shared/bridge/table'
import type { Scope, Stop } from '#shared/scope'
import type { SyncStatus } from '#shared/sync/records'
import type { Player } from '../player/player'
import type { joinedSubjects } from './joined'
import type { SharedShow } from './shared-show'

export type SyncBridge = DesktopBridge['ombrixProSync']

/** One time of leading or following, from its start to its end: whatever it waits for ends with its scope. */
export interface Session {
  readonly scope: Scope
  readonly player: Player
  readonly bridge: SyncBridge
  readonly joined: ReturnType<typeof joinedSubjects>
  /** The open show as far as others may have it. */
  sharedShow(): SharedShow
  /** Cards whose music nobody can be sent. */
  leaveOut(files: readonly string[]): void
  status(): SyncStatus
  onStatus(changed: () => void): Stop
  /** Takes the answer of the desktop half, unless a newer one has come. */
  accept(status: SyncStatus): void
  /** Ends it, with words for the operator. */
  stop(message: string): void
  /** Shows a message beside the session, or takes it away again. */
  warn(message: string, isOn: boolean): void
  /** Told after each change of the shows, and when another one is opened. */
  watchShow(changed: () => void): Stop
}
