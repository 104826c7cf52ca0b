import { everyPeerSupports, type SyncCapability } from '#shared/sync/capabilities'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import type { SyncState } from './sync'

/** How it stands with other computers. */
export const useProSync = (): SyncState => useObservable(usePlayer().sync.state)

/** The host has another show open. */
export const isPaused = ({ status }: SyncState): boolean => status.projectBinding?.state === 'suspended'

/** Another computer leads this one, or is about to. */
export const isLed = ({ status }: SyncState): boolean =>
  status.role === 'follower' && (status.connected || status.authenticated)

/** Some follower of this computer is too old for it. */
export const leavesOut =
  (capability: SyncCapability) =>
  ({ status }: SyncState): boolean =>
    status.role === 'host' && status.connected && !everyPeerSupports(status, capability)
