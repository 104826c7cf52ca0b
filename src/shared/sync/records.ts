import type { SyncCapability } from './capabilities'
import type { SyncContentState } from './content'

/** TCP port of a host; UDP port of the search for computers is the next one. */
export const SYNC_PORT = 18949
export const MAX_FOLLOWERS = 8

export type SyncRole = 'off' | 'host' | 'follower'

/** The show that a host has open, as it tells its followers. */
export interface SyncProject {
  /** The host's installation: 32 hexadecimal digits that it keeps for good. */
  readonly originId: string
  /** The show's identifier on the host. */
  readonly sourceId: string
  readonly name: string
  /** From 1; rises whenever the host opens another show. */
  readonly revision: number
}

/** The show with which a follower was paired, and whether the host has it open now. */
export interface SyncBinding {
  readonly state: 'following' | 'suspended'
  readonly originId: string
  readonly sourceId: string
  readonly projectName: string
  /** Of the show that the host has open; empty when it has none. */
  readonly hostProjectName: string
  readonly revision: number
}

export interface SyncPeer {
  readonly name: string
  readonly capabilities: readonly SyncCapability[]
}

export interface SyncDevice {
  readonly id: string
  readonly name: string
  readonly role: SyncRole
  readonly projectName: string
  /** Milliseconds since the epoch. */
  readonly lastSeen: number
  /** "192.168.1.20:18949", the best first. */
  readonly addresses: readonly string[]
  /** The first of them. */
  readonly host: string
}

export interface SyncDiscovery {
  readonly enabled: boolean
  /** This computer, until the program ends. */
  readonly deviceId: string
  readonly deviceName: string
  readonly devices: readonly SyncDevice[]
  readonly error: string
}

/** One step of a connection that was tried. */
export interface SyncCheck {
  /** "192.168.1.20:18949", or a name for the service of this computer. */
  readonly endpoint: string
  readonly stage: 'tcp' | 'http' | 'websocket' | 'pairing' | 'ready'
  readonly ok: boolean
  /** For support, such as "ECONNREFUSED" or "HTTP_503". */
  readonly code: string
  readonly message: string
  readonly durationMs: number
  readonly httpStatus?: number
}

export interface SyncDiagnostics {
  readonly state: 'idle' | 'checking' | 'ready' | 'partial' | 'failed'
  /** Milliseconds since the epoch; null while a check runs, and before the first. */
  readonly checkedAt: number | null
  readonly target: string
  /** Whether a host's service takes connections; null on any other computer. */
  readonly listening: boolean | null
  /** The last twelve, the newest at the end. */
  readonly checks: readonly SyncCheck[]
  readonly message: string
}

/** A version of a host's show that followers have, or may be opening. */
export interface SyncVersion {
  /** Of its content; 0 before the host has described it. */
  readonly contentRevision: number
  /** Those that go along with it. */
  readonly followers: number
  /** The newest settings that all of them have taken over; 0 without anybody. */
  readonly settingsRevision: number
}

export interface SyncStatus {
  /** Of a host the show that it has open, of a follower that of its host. */
  readonly project: SyncProject | null
  readonly projectBinding?: SyncBinding
  readonly globalStopRevision: number
  /** The host has taken this follower, which may still lack the music. */
  readonly authenticated: boolean
  readonly content: SyncContentState | null
  readonly contentRevision: number
  readonly role: SyncRole
  /** A host has a follower; a follower takes frames. */
  readonly connected: boolean
  /** Nothing that leads this follower has come for a moment: its host is silent, or it still lacks music of the show. */
  readonly hostSilent: boolean
  /** The host of this follower has ended the session itself. */
  readonly hostEnded: boolean
  readonly peers: readonly SyncPeer[]
  /** Those that lack music of the show, and follow once they have it. */
  readonly peersWithoutMusic: number
  /** Those that wait, since this host has another show open than the one that they follow. */
  readonly peersPaused: number
  /** Of a host. */
  readonly versions: readonly SyncVersion[]
  /** Of a host: files of the show that are gone, so that nobody can be sent it with them. */
  readonly lostFiles: readonly string[]
  readonly addresses: readonly string[]
  /** Of a host: the six digits that a follower has to type. */
  readonly code?: string
  readonly name: string
  readonly error: string
  /** There and back. */
  readonly latencyMs: number | null
  readonly discovery: SyncDiscovery
  readonly diagnostics: SyncDiagnostics
}

/** What the operator, or the show, wants of a session. */
export interface SyncStart {
  readonly role: 'host' | 'follower'
  /** Of the show that this computer has open. */
  readonly fingerprint: string
  readonly name: string
  readonly sourceId?: string
  readonly globalStopRevision?: number
  /** Only for a follower, as typed or picked. */
  readonly host?: string
  readonly code?: string
  readonly deviceId?: string
}

export interface GlobalStop {
  readonly revision: number
  readonly fadeSeconds: number
}

/** A stop of everything as it reaches a follower. */
export interface SyncStopAll extends GlobalStop {
  readonly project: SyncProject
}
