import { validFineWaveformDetail, type WaveformDetail } from '#shared/media/waveform-detail'
import { clamp } from '#shared/values'
import { displayHeight, readLevels, safeLevel } from './levels'
import { VisualCache } from './visual-cache'

/** The peaks of a stretch of a file, as fine as the data at hand and never finer. */
export interface WaveformWindow {
  /** Seconds of the file. */
  readonly startSeconds: number
  readonly endSeconds: number
  readonly focusSeconds: number
  /** Where the focus lies in the window, 0 to 1. */
  readonly focusRatio: number
  /** How long one source value lasts. */
  readonly sourceStepSeconds: number
  readonly quality: 'fine' | 'coarse' | 'empty'
  readonly levels: readonly number[]
}

export interface WindowRequest {
  duration: number
  /** What is looked at. */
  seconds: number
  spanSeconds?: number
  /** Where the focus should lie in the window; near the ends of the file the window slides. */
  anchorRatio?: number
  resolution?: number
  detail?: WaveformDetail | null | undefined
  overview?: readonly number[] | undefined
}

const DEFAULT_POINTS = 320
const MAX_POINTS = 1024
/** Forty values a second show single beats. */
const FINE_STEP = 0.025

export const finite = (value: number, otherwise: number) => (Number.isFinite(value) ? value : otherwise)

/** Drawn again for every move of the pointer, so the decoded levels of the last few files stay at hand. */
const decoded = new VisualCache<WaveformDetail, Float32Array>(Number.POSITIVE_INFINITY, 4)

function levelsOf(detail: WaveformDetail | null | undefined): Float32Array | null {
  if (!detail) return null
  const known = decoded.get(detail)
  if (known) return known
  const levels = validFineWaveformDetail(detail) ? readLevels(detail) : null
  return levels && decoded.set(detail, levels, 0)
}

export function readWaveformWindow({
  duration,
  seconds,
  spanSeconds = 2,
  anchorRatio = 0.5,
  resolution = DEFAULT_POINTS,
  detail,
  overview = [],
}: WindowRequest): WaveformWindow {
  const total = Math.max(0, finite(duration, 0))
  const focus = clamp(finite(seconds, 0), 0, total)
  const shortest = Math.max(4 * Number.EPSILON * total, Number.MIN_VALUE)
  const span = Math.min(total, Math.max(shortest, finite(spanSeconds, 2)))
  const anchor = clamp(finite(anchorRatio, 0.5), 0, 1)
  const start = Math.max(0, Math.min(total - span, focus - span * anchor))
  const times = {
    startSeconds: start,
    endSeconds: start + span,
    focusSeconds: focus,
    focusRatio: span > 0 ? (focus - start) / span : 0,
  }
  const exact = total > 0 ? levelsOf(detail) : null
  const source = exact ?? overview
  if (total <= 0 || source.length === 0) {
    return { ...times, sourceStepSeconds: 0, quality: 'empty', levels: [] }
  }

  const count = source.length
  const step = total / count
  const visible = Math.max(1, Math.ceil(span / step))
  const points = clamp(Math.round(finite(resolution, DEFAULT_POINTS)), 1, Math.min(MAX_POINTS, visible))
  const at = (point: number) => (start + (span * point) / points) / step
  const levels: number[] = []
  for (let point = 0; point < points; point += 1) {
    const first = clamp(Math.floor(at(point)), 0, count - 1)
    const end = Math.max(first + 1, Math.min(count, Math.ceil(at(point + 1))))
    let highest = 0
    // A value that is no number is never higher.
    for (let value = first; value < end; value += 1) if (source[value]! > highest) highest = source[value]!
    levels.push(safeLevel(highest))
  }
  const quality = exact && step <= FINE_STEP ? 'fine' : 'coarse'
  return { ...times, sourceStepSeconds: step, quality, levels }
}

/** The tallest half of an outline, of the whole height of its box. */
const TALLEST = 28 / 64

const coordinates = new VisualCache<string, readonly string[]>(Number.POSITIVE_INFINITY, 8)

function coordinatesOf(count: number, width: number): readonly string[] {
  const key = `${count}:${width}`
  const known = coordinates.get(key)
  if (known) return known
  const fresh = Array.from({ length: count + 1 }, (_, at) => ((at * width) / count).toFixed(3))
  return coordinates.set(key, fresh, 0)
}

/** The closed outline of a window's levels, in steps: each value keeps its own stretch of time. */
export function waveformWindowPath(levels: readonly number[], width = 320, height = 64): string {
  if (levels.length === 0) return ''
  const box = Math.max(1, finite(height, 64))
  const middle = box / 2
  const x = coordinatesOf(levels.length, Math.max(1, finite(width, 320)))
  const heights = levels.map((level) => displayHeight(level) * box * TALLEST)
  const upper = heights.map((half, at) => {
    const y = (middle - half).toFixed(2)
    return `L${x[at]} ${y}L${x[at + 1]} ${y}`
  })
  const lower = heights.map((half, at) => {
    const y = (middle + half).toFixed(2)
    return `L${x[at + 1]} ${y}L${x[at]} ${y}`
  })
  return `M0 ${(middle - heights[0]!).toFixed(2)}${upper.join('')}${lower.reverse().join('')}Z`
}
