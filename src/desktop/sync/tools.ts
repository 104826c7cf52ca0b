import type { SyncReceivedContent } from '#shared/sync/content'
import type { SyncFrameEnvelope } from '#shared/sync/frames'
import type { SyncStopAll } from '#shared/sync/records'
import type { Diagnostics } from './checks/diagnostics'
import type { SyncClock } from './clock'
import type { SyncContentMedia } from './content/media'
import type { ProSyncDiscovery } from './discovery/discovery'
import type { SyncNetwork } from './network'
import type { Pairing } from './pairing/pairing-worker'

/** What a session works with, whichever end it is. */
export interface SyncTools {
  readonly clock: SyncClock
  readonly network: SyncNetwork
  /** This installation, for good. */
  readonly originId: string
  readonly media: SyncContentMedia
  readonly diagnostics: Diagnostics
  /** This computer as others see it. */
  readonly discovery: Pick<ProSyncDiscovery, 'id' | 'name' | 'update'>
  createPairing(): Pairing
  /** The status is another one now. */
  changed(): void
}

/** What a follower hands to its page. */
export interface FollowerEvents {
  frame(frame: Omit<SyncFrameEnvelope, 'generation'>): void
  content(content: SyncReceivedContent): void
  stopAll(stop: SyncStopAll): void
}
