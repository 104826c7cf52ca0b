import type { SyncCapability } from '#shared/sync/capabilities'
import type { SyncContentSummary } from '#shared/sync/content'
import type { GlobalStop, SyncProject } from '#shared/sync/records'

const MAX_FADE_SECONDS = 30

export const isGlobalStop = ({ revision, fadeSeconds }: { [Name in keyof GlobalStop]?: unknown }) =>
  Number.isSafeInteger(revision) &&
  Number(revision) >= 0 &&
  typeof fadeSeconds === 'number' &&
  fadeSeconds >= 0 &&
  fadeSeconds <= MAX_FADE_SECONDS

/** What a host says to a follower that it has paired with. Frames go as text, since all get the same. */
export type HostMessage =
  | {
      type: 'ready'
      project: SyncProject | null
      capabilities: readonly SyncCapability[]
      /** The follower lacks the music, which will be offered. */
      contentPending: boolean
      contentRevision: number
      globalStopRevision: number
    }
  /** "mismatch", or words for the operator. */
  | { type: 'error'; message: string }
  | { type: 'pong'; t0: number; t1: number; t2: number }
  | { type: 'project-state'; project: SyncProject; globalStopRevision: number }
  /** The follower holds the music of the show that the host has open again. */
  | { type: 'project-ready'; project: SyncProject; contentRevision: number; fingerprint: string }
  | { type: 'stop-all'; project: SyncProject | null; revision: number; fadeSeconds: number }
  /** The session ends, and nothing is wrong. Older followers pass it over, and take the end for a lost connection. */
  | { type: 'ended' }
  | ({ type: 'content-offer'; project: SyncProject; ticket: string; automatic: boolean } & SyncContentSummary)

export type FollowerMessage =
  | { type: 'pair'; fingerprint: string; name: string; capabilities: readonly SyncCapability[] }
  | { type: 'ping'; t0: number }
  | { type: 'content-applied'; revision: number; fingerprint: string }
  /** With what it has, where the host has taken it to have another version. */
  | { type: 'content-retry'; revision?: number; fingerprint?: string }
  | { type: 'settings-applied'; revision: number }
