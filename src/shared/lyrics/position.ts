import { clamp } from '../values'
import type { LyricsDocument } from './records'

/** Stamps are decimal fractions, which a clock in doubles may miss by a hair. */
const HAIR = 1e-6
/** Singers read ahead, in real time. */
const AHEAD_MS = 500
const MAX_TRIM_MS = 3000

/** The last of these times that has come, or -1. They are asked for in every frame, so nothing is made here. */
function lastReached(timed: readonly { readonly time: number }[], time: number): number {
  let low = 0
  let high = timed.length
  while (low < high) {
    const middle = (low + high) >>> 1
    if (timed[middle]!.time <= time) low = middle + 1
    else high = middle
  }
  return low - 1
}

const lyricTime = (document: LyricsDocument, position: number) => position - document.offsetMs / 1000 + HAIR

/** The line that is sung at a position of the media, in seconds; -1 for none. */
export function lyricLineIndex(document: LyricsDocument | undefined, position: number): number {
  if (!document || !Number.isFinite(position)) return -1
  return lastReached(document.lines, lyricTime(document, position))
}

/** The word that is sung in this line, the current one unless given; -1 for none. */
export function lyricWordIndex(
  document: LyricsDocument | undefined,
  position: number,
  line = lyricLineIndex(document, position),
): number {
  const current = document?.lines[line]
  if (!document || !current?.words || !Number.isFinite(position)) return -1
  const time = lyricTime(document, position)
  const next = document.lines[line + 1]
  if (time < current.time || (next && time >= next.time)) return -1
  return lastReached(current.words, time)
}

/** How much later than usual a display shows its lines: whole tenths of a second. */
export function normalizeLyricTrimMs(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0
  // Adding 0 turns -0 into 0, since the value is stored and compared.
  return clamp(Math.round(value / 100) * 100, -MAX_TRIM_MS, MAX_TRIM_MS) + 0
}

/** The position at which a display looks up line and word. */
export function lyricDisplayPosition(position: number, trimMs = 0, rate = 1): number {
  const speed = Number.isFinite(rate) && rate > 0 ? rate : 1
  return Number.isFinite(position)
    ? position + ((AHEAD_MS - normalizeLyricTrimMs(trimMs)) * speed) / 1000
    : Number.NaN
}
