import type { SyncStatus } from '#shared/sync/records'

/** Before the desktop half has said anything. */
export const SYNC_OFF: SyncStatus = {
  project: null,
  globalStopRevision: 0,
  authenticated: false,
  content: null,
  contentRevision: 0,
  role: 'off',
  connected: false,
  peers: [],
  settingsRevision: 0,
  addresses: [],
  name: '',
  error: '',
  latencyMs: null,
  discovery: { enabled: false, deviceId: '', deviceName: '', devices: [], error: '' },
  diagnostics: { state: 'idle', checkedAt: null, target: '', listening: null, checks: [], message: '' },
}

/** Another computer decides about the shows, or is about to. */
export function isControlLocked({ status, busy }: { status: SyncStatus; busy: boolean }): boolean {
  const { role, connected, authenticated, projectBinding } = status
  return busy || (role === 'follower' && (connected || (authenticated && projectBinding !== undefined)))
}
