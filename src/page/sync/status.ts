import { NO_SESSION } from '#shared/sync/no-session'
import type { SyncStatus } from '#shared/sync/records'

/** Before the desktop half has said anything. */
export const SYNC_OFF: SyncStatus = {
  ...NO_SESSION,
  discovery: { enabled: false, deviceId: '', deviceName: '', devices: [], error: '' },
  diagnostics: { state: 'idle', checkedAt: null, target: '', listening: null, checks: [], message: '' },
}
