import type { OutputFx } from '../audio/output-fx'
import { cueEnd, cueStart } from '../show/cue-range'
import { isAudioTrack, isProgramTrack, type Track } from '../show/records'
import { type MonitorNotice, readMonitorNotice } from '../stage/notice'
import { clamp, isRecord } from '../values'
import type { SettingsRequirements } from './capabilities'
import { MAX_SYNC_CARDS } from './content'
import { isCount, isRevision } from './projects'
import type { SyncProject } from './records'
import type { SyncScope } from './scope'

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
export const MAX_SETTINGS_CHARS = 16 * 1024 * 1024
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

/** Cards that a host tells of at most. */
const MAX_RUNS = 64
const MAX_RANGES = 10_000
const MAX_FX_CHARS = 8192
/** Seconds. */
export const MAX_STOP_FADE = 60
/** Seconds by which a position may lie behind the end of the same file on this computer. */
const POSITION_TOLERANCE = 0.25
/** Seconds by which a card that begins at its in point may lie before it. */
const START_TOLERANCE = 0.1
/** A frame that is older says nothing about now. */
export const MAX_FRAME_AGE_MS = 750

const within = (value: unknown, low: number, high: number) =>
  Number.isFinite(value) && (value as number) >= low && (value as number) <= high
const isSwitch = (value: unknown) => value === undefined || typeof value === 'boolean'
const isPlace = (value: unknown, count: number): value is Place => isCount(value) && value < count

function validRun(run: unknown, { tracks }: SyncScope, seen: Set<unknown>): boolean {
  if (!isRecord(run) || !isPlace(run.index, tracks.length) || seen.has(run.index)) return false
  seen.add(run.index)
  const card = tracks[run.index]!
  const { stop, fadeInUntil } = run
  const validStop =
    stop === undefined ||
    (isRecord(stop) &&
      (stop.mode === 'pause' || stop.mode === 'rewind') &&
      within(stop.remaining, 0, MAX_STOP_FADE))
  return (
    isAudioTrack(card) &&
    isCount(run.serial) &&
    typeof run.playing === 'boolean' &&
    within(run.position, 0, card.duration + POSITION_TOLERANCE) &&
    within(run.rate, 0.5, 2) &&
    isSwitch(run.loop) &&
    (fadeInUntil === undefined || within(fadeInUntil, 0, card.duration + 60)) &&
    validStop
  )
}

function validRanges(ranges: unknown, selections: readonly unknown[], count: number): boolean {
  if (ranges === undefined) return true
  if (!Array.isArray(ranges) || ranges.length > MAX_RANGES || selections.length > 0) return false
  let covered = 0
  let last = -1
  for (const range of ranges as unknown[]) {
    if (!Array.isArray(range) || range.length !== 2) return false
    const [from, to] = range
    if (!isPlace(from, count) || !isPlace(to, count) || from <= last || to < from) return false
    covered += to - from + 1
    last = to
  }
  return covered <= MAX_SYNC_CARDS
}

/** Null takes the present notice away. */
const validNotice = (notice: unknown) => notice === null || readMonitorNotice(notice, 0) !== null

function validMeta(meta: unknown, { tracks, categories }: SyncScope): boolean {
  if (!isRecord(meta)) return false
  const { selections, outputFx, notice } = meta
  const isCard = (place: unknown) => place === null || isPlace(place, tracks.length)
  const isOf = (place: unknown, kind: (card: Track) => boolean) =>
    isCard(place) && (place === null || kind(tracks[place as Place]!))
  const isCategory = (place: unknown) => place === null || isPlace(place, categories.length)
  return (
    isSwitch(meta.loudnessEnabled) &&
    isSwitch(meta.duckingEnabled) &&
    isSwitch(meta.lyricsEnabled) &&
    isCard(meta.selected) &&
    isOf(meta.primary, isAudioTrack) &&
    isOf(meta.program, isProgramTrack) &&
    isCategory(meta.category) &&
    isCategory(meta.sequentialCategory) &&
    Array.isArray(selections) &&
    selections.length <= MAX_SYNC_CARDS &&
    selections.every((place) => isPlace(place, tracks.length)) &&
    within(meta.volume, 0, 100) &&
    within(meta.duckPercent, 0, 100) &&
    typeof meta.ducked === 'boolean' &&
    typeof meta.sequential === 'boolean' &&
    (outputFx === undefined || (isRecord(outputFx) && JSON.stringify(outputFx).length <= MAX_FX_CHARS)) &&
    validRanges(meta.selectionRanges, selections, tracks.length) &&
    (notice === undefined || validNotice(notice))
  )
}

/** Whether a frame speaks of this very show, and of nothing that this computer lacks. */
export function validSyncFrame(
  frame: unknown,
  scope: SyncScope,
  fingerprint: string,
): frame is SyncStateFrame {
  if (!isRecord(frame) || frame.settingsChunk !== undefined) return false
  const { runs, meta, settingsRevision, contentRevision } = frame
  const seen = new Set<unknown>()
  return (
    frame.version === 1 &&
    frame.fingerprint === fingerprint &&
    (settingsRevision === undefined || isRevision(settingsRevision)) &&
    (contentRevision === undefined || isRevision(contentRevision)) &&
    isCount(frame.seekRevision) &&
    Array.isArray(runs) &&
    runs.length <= MAX_RUNS &&
    runs.every((run) => validRun(run, scope, seen)) &&
    (meta === undefined || validMeta(meta, scope))
  )
}

/** Whether the card begins anew at its end on the host. */
export const runLoops = ({ loop }: SyncRun, card: Track) => loop ?? card.loop

/**
 * Where the host is in the card, so long after it was captured. Farther before the in point than a start can be, it is
 * there because that was moved while the card played.
 */
export function syncPosition(run: SyncRun, card: Track, ageMs: number): number {
  const start = cueStart(card)
  const end = cueEnd(card)
  const moved = run.playing ? (clamp(ageMs, 0, MAX_FRAME_AGE_MS) / 1000) * run.rate : 0
  const reached = run.position + moved
  if (run.playing && reached < start - START_TOLERANCE) return Math.max(0, reached)
  const position = Math.max(start, reached)
  if (runLoops(run, card) && end > start) return start + ((position - start) % (end - start))
  return Math.min(position, end)
}
