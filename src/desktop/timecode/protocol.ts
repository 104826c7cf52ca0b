import type { MtcOutput } from '#shared/timecode/bridge'
import { validOutputId } from '#shared/timecode/output-id'
import { isTimecodeRate, type TimecodeRate } from '#shared/timecode/rates'
import { isRecord } from '#shared/values'

/**
 * What the player and the MTC program say to each other: one JSON object a line. A request has a number and gets an
 * answer; a snapshot of the transport has neither.
 */

export interface MtcStart {
  readonly outputId: string
  readonly fps: TimecodeRate
  /** The timecode at the card's IN point, in seconds. */
  readonly offset: number
}

export interface MtcSnapshot {
  readonly trackId: string | null
  /** Seconds since the card's IN point. */
  readonly position: number
  readonly playing: boolean
  readonly playbackRate: number
  readonly locate: boolean
  /** How much later than now the programme is heard. */
  readonly outputLatencySeconds: number
}

export type MtcRequest = { readonly command: 'list' | 'stop' } | ({ readonly command: 'start' } & MtcStart)
export type MtcMessage = { readonly command: 'transport'; readonly sentAtUnixMs: number } & MtcSnapshot

export type FromMtcProgram =
  | { readonly id: number; readonly ok: true; readonly outputs?: readonly MtcOutput[] }
  | { readonly id: number; readonly ok: false; readonly error: string }
  | { readonly event: 'error'; readonly error: string }

const DAY = 86400
/** Older snapshots say nothing about the present; what is a second ahead comes from another clock. */
const OLDEST_MS = 250
const MOST_AHEAD_MS = 1000

const isWithin = (value: unknown, low: number, high: number): value is number =>
  typeof value === 'number' && value >= low && value <= high

export function normalizeStart(value: unknown, platform: string): MtcStart {
  const { outputId, fps, offset } = isRecord(value) ? value : {}
  const isValid =
    validOutputId(outputId, platform) && isTimecodeRate(fps) && isWithin(offset, 0, DAY) && offset < DAY
  if (!isValid) throw new Error('原生 MTC 输出设置无效，请重新选择 MIDI 输出设备。')
  return { outputId, fps, offset }
}

export function normalizeTransport(value: unknown): MtcSnapshot {
  const given = isRecord(value) ? value : {}
  const { trackId, position, playing, playbackRate = 1, outputLatencySeconds = 0 } = given
  const isTrack = trackId === null || (typeof trackId === 'string' && isWithin(trackId.length, 1, 512))
  const isValid =
    isTrack &&
    isWithin(position, 0, 7 * DAY) &&
    typeof playing === 'boolean' &&
    isWithin(playbackRate, Number.MIN_VALUE, 16) &&
    isWithin(outputLatencySeconds, 0, 0.1)
  if (!isValid) throw new Error('播放器时间码位置无效，MTC 输出已关闭。')
  return { trackId, position, playing, playbackRate, locate: given.locate === true, outputLatencySeconds }
}

/** Whether a snapshot that was sent then still tells where the music is. */
export const isFresh = (sentAtUnixMs: unknown, now: number): sentAtUnixMs is number =>
  isWithin(sentAtUnixMs, now - OLDEST_MS, now + MOST_AHEAD_MS)
