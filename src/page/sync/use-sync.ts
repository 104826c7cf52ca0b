import { everyPeerSupports, type SyncCapability } from '#shared/sync/capabilities'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import type { SyncState } from './sync'

/** How it stands with other computers. */
export const useProSync = (): SyncState => useObservable(usePlayer().sync.state)

/** Some follower of this computer is too old for it. */
export const leavesOut =
  (capability: SyncCapability) =>
  ({ status }: SyncState): boolean =>
    status.role === 'host' && status.connected && !everyPeerSupports(status, capability)
