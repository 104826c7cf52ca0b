import type { SyncStatus } from './records'

/** What a session knows of itself; the rest is there without one, too. */
export type SessionStatus = Omit<SyncStatus, 'discovery' | 'diagnostics'>

export const NO_SESSION: SessionStatus = {
  project: null,
  globalStopRevision: 0,
  authenticated: false,
  content: null,
  contentRevision: 0,
  role: 'off',
  connected: false,
  hostSilent: false,
  hostEnded: false,
  peers: [],
  peersWithoutMusic: 0,
  peersPaused: 0,
  versions: [],
  lostFiles: [],
  addresses: [],
  name: '',
  error: '',
  latencyMs: null,
}
