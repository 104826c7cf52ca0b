import type { OutputFx } from '#shared/audio/output-fx'
import type { MonitorNotice } from '#shared/stage/notice'
import type { SettingsRequirements } from './capabilities'
import type { SyncProject } from './records'

/** Cards and categories are named by their place in the show's scope, never by an identifier. */
type Place = number

/** One music card that the host plays, is about to play, or holds paused. */
export interface SyncRun {
  readonly index: Place
  /** Another one means another start, or another stop, of that card. */
  readonly serial: number
  /** Seconds of the file, at the moment of capture. */
  readonly position: number
  readonly playing: boolean
  readonly rate: number
  /** Whether this pass loops, whatever the card says. */
  readonly loop?: boolean
  /** Seconds of the file; 0 when the card is past its fade-in. */
  readonly fadeInUntil?: number
  /** The card is being faded out, for so many more seconds. */
  readonly stop?: { readonly mode: 'pause' | 'rewind'; readonly remaining: number }
}

/** What the host shows and how it sounds, apart from single cards. */
export interface SyncMeta {
  readonly primary: Place | null
  readonly selected: Place | null
  readonly selections: readonly Place[]
  /** In place of many selections: first and last of each unbroken row. */
  readonly selectionRanges?: readonly (readonly [first: Place, last: Place])[]
  readonly category: Place | null
  /** The open programme sheet. */
  readonly program: Place | null
  readonly volume: number
  readonly ducked: boolean
  readonly duckPercent: number
  readonly sequential: boolean
  readonly sequentialCategory: Place | null
  readonly outputFx?: OutputFx
  readonly loudnessEnabled?: boolean
  readonly duckingEnabled?: boolean
  readonly lyricsEnabled?: boolean
  readonly notice?: MonitorNotice | null
}

/** Characters of one part of the settings. */
export const SETTINGS_PART_CHARS = 12_000
const MAX_SETTINGS_CHARS = 16 * 1024 * 1024
export const MAX_SETTINGS_PARTS = Math.ceil(MAX_SETTINGS_CHARS / SETTINGS_PART_CHARS)

/** One part of the show's settings, which are sent as a numbered document. */
export interface SyncSettingsChunk extends SettingsRequirements {
  readonly revision: number
  readonly part: number
  readonly total: number
  readonly data: string
}

interface FrameBase {
  readonly version: 1
  readonly fingerprint: string
  /** The host's show, and which opening of it. */
  readonly projectId?: string
  readonly projectRevision?: number
  readonly contentRevision?: number
}

/** What the host plays at one moment. The same frame a hundred times changes nothing. */
export interface SyncStateFrame extends FrameBase {
  /** Rises whenever somebody moves the playhead of the leading card. */
  readonly seekRevision: number
  readonly runs: readonly SyncRun[]
  /** Left out while nothing of it changes, but for once a second. */
  readonly meta?: SyncMeta
  /** The settings that a follower must have taken over before it may act on this frame. */
  readonly settingsRevision?: number
  readonly settingsChunk?: undefined
}

export interface SyncSettingsFrame extends FrameBase {
  readonly seekRevision: 0
  readonly runs: readonly []
  readonly meta?: undefined
  readonly settingsChunk: SyncSettingsChunk
}

export type SyncFrame = SyncStateFrame | SyncSettingsFrame

/** A frame as it reaches a follower's page. */
export interface SyncFrameEnvelope {
  readonly project: SyncProject
  readonly frame: SyncFrame
  /** How old it was on arrival. */
  readonly ageMs: number
  /** This computer's clock, in milliseconds since the epoch. */
  readonly receivedAt: number
  /** The host's clock when it was sent. */
  readonly sourceAt: number
  /** The session that received it. */
  readonly generation: number
  readonly globalStopRevision: number
}
