import { everyPeerSupports, type SyncCapability } from '#shared/sync/capabilities'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import { type FollowState, followState } from './follow-state'
import type { SyncState } from './sync'

/** How it stands with other computers. */
export const useProSync = (): SyncState => useObservable(usePlayer().sync.state)

export function useFollowState(): FollowState {
  const isLed = useObservable(usePlayer().following.led)
  return followState(useProSync().status, isLed)
}

/** Some follower of this computer is too old for it. */
export const leavesOut =
  (capability: SyncCapability) =>
  ({ status }: SyncState): boolean =>
    status.role === 'host' && status.connected && !everyPeerSupports(status, capability)
