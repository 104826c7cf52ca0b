import { playbackSeconds, safePlaybackRate } from '#shared/audio/playback-rate'
import { monitorTimeParts } from '#shared/stage/monitor-time'
import { type MonitorNotice, readMonitorNotice } from '#shared/stage/notice'
import { clockReading } from '#shared/text/time'
import { clamp } from '#shared/values'
import './old-browsers'

export { SyncClock } from './sync-clock'

const LONGEST_POSITION = 864_000
/** So far the playhead runs on by itself: whatever happened since, the computer has not told. */
const LONGEST_AGE_MS = 2000
const LARGEST_COMPENSATION_MS = 1000

/** What a frame says of the time, in seconds of the file. */
export interface FrameTimes {
  readonly position: number
  readonly inPoint: number
  readonly outPoint: number
  readonly rate: number
  readonly isPlaying: boolean
}

/** What is no number counts as the lower end. */
const within = (value: number, low: number, high: number) =>
  Number.isFinite(value) ? clamp(value, low, high) : low

function rangeOf(frame: FrameTimes) {
  const start = within(frame.inPoint, 0, LONGEST_POSITION)
  return { start, end: within(frame.outPoint, start, LONGEST_POSITION) }
}

/** Where the playhead is by now. Above 0, the compensation shows it earlier. */
export function displayPosition(frame: FrameTimes, ageMs: number, compensationMs = 0): number {
  const { start, end } = rangeOf(frame)
  const passed =
    within(ageMs, 0, LONGEST_AGE_MS) +
    clamp(compensationMs || 0, -LARGEST_COMPENSATION_MS, LARGEST_COMPENSATION_MS)
  const advance = frame.isPlaying ? (passed / 1000) * safePlaybackRate(frame.rate) : 0
  const position = Number.isFinite(frame.position) ? frame.position : start
  return clamp(position + advance, start, end)
}

/** Seconds as the listener counts them. */
export function displayClocks(frame: FrameTimes, position: number) {
  const { start, end } = rangeOf(frame)
  const current = within(position, start, end)
  return {
    elapsed: playbackSeconds(current - start, frame.rate),
    remaining: playbackSeconds(end - current, frame.rate),
  }
}

/** A clock's large and small figures; one that counts down reads 0 at the end only. */
export function clockParts(seconds: number, precise = false, remaining = false) {
  const safe = Math.max(0, Number.isFinite(seconds) ? seconds : 0)
  const { whole, fraction } = monitorTimeParts(
    precise ? safe : clockReading(safe, { left: remaining }),
    precise,
    remaining,
  )
  return { whole, fraction }
}

/**
 * The notice that is to be shown still. Its end is told by the computer's own time, which is that of the frame and
 * the frame's age: no other clock has a say.
 */
export function activeNotice(
  { notice, sampledAt }: { readonly notice: MonitorNotice | null; readonly sampledAt: number },
  ageMs = 0,
): MonitorNotice | null {
  const now = sampledAt + within(ageMs, 0, Number.MAX_SAFE_INTEGER)
  // Without a time only a notice without an end holds.
  return readMonitorNotice(notice, Number.isFinite(now) ? now : Number.POSITIVE_INFINITY)
}
