import type { WaveformDetail } from '#shared/media/waveform-detail'
import { clamp } from '#shared/values'
import { overviewWaveformGeometry, type WaveformEnvelope, waveformPaths } from './outlines'
import { finite, readWaveformWindow, type WaveformWindow, waveformWindowPath } from './time-window'

/** The drawing's box is 100 wide and 40 high, with its middle line at 20. */
export const BOX = { width: 100, height: 40, middle: 20 } as const

/** How much more of the time under it the lens shows. */
export const FOCUS_ZOOM = 1.85
const LENS_GAIN = 1.4

export const percentage = (value: number) => (Number.isFinite(value) ? clamp(value, 0, 100) : 0)
export const isLength = (seconds: number | undefined): seconds is number =>
  seconds !== undefined && Number.isFinite(seconds) && seconds > 0

/** The visible part of the file, as ratios of the whole. */
export interface View {
  readonly start: number
  readonly end: number
}

const WHOLE: View = { start: 0, end: 1 }
/** Rounding must not hide a line that stands exactly at the edge. */
const TOLERANCE = 1e-7

export function visibleView(start: number, end: number): View {
  return Number.isFinite(start) && start >= 0 && end <= 1 && end > start ? { start, end } : WHOLE
}

export const isZoomed = ({ start, end }: View) => start !== 0 || end !== 1

/** Where a percentage of the whole file lies in the drawing; outside 0 to 100 it can't be seen. */
export const viewPercent = (percent: number, { start, end }: View) =>
  ((percent / 100 - start) / (end - start)) * 100

export const isInView = (at: number) => at >= -TOLERANCE && at <= 100 + TOLERANCE

export interface LevelData {
  overview: readonly number[]
  detail: WaveformDetail | undefined
  /** Finer data of the same file. */
  focusDetail: WaveformDetail | undefined
  duration: number | undefined
}

export interface Outline extends WaveformEnvelope {
  readonly quality?: WaveformWindow['quality']
}

/** The outline of what is visible, from the finest data at hand. */
export function outlineOf(data: LevelData, view: View, resolution: number): Outline {
  const { overview, focusDetail } = data
  const detail = data.detail ?? (overview.length === 0 ? focusDetail : undefined)
  const whole = () => (detail ? waveformPaths(detail, resolution) : overviewWaveformGeometry(overview))
  if (!isZoomed(view)) return whole()
  const duration = isLength(data.duration) ? data.duration : 1
  const { levels, quality } = readWaveformWindow({
    duration,
    seconds: ((view.start + view.end) / 2) * duration,
    spanSeconds: (view.end - view.start) * duration,
    resolution,
    detail: focusDetail ?? data.detail,
    overview,
  })
  const peak = waveformWindowPath(levels, BOX.width, BOX.height)
  return { ...whole(), ...(peak && { peak }), quality }
}

export interface LensRequest {
  /** Of the visible part. */
  ratio: number
  width: number
  /** The exact time under the lens, when it is known. */
  seconds: number | undefined
  amplitude: number
  vertical: number
}

export interface Lens {
  /** In the drawing's units. */
  readonly left: number
  readonly width: number
  readonly focus: number
  /** How tall the waveform stands in it. */
  readonly height: number
  /** What it shows by itself; without it, it magnifies the drawing. */
  readonly window: WaveformWindow | null
  readonly path: string
}

export function lensOf(data: LevelData, view: View, request: LensRequest): Lens {
  const focus = clamp(request.ratio * 100, 0, 100)
  const width = clamp(finite(request.width, 16), 4, 30)
  const left = clamp(focus - width / 2, 0, 100 - width)
  const height = Math.min(1, LENS_GAIN * request.amplitude) * request.vertical
  const lens = { left, width, focus, height }
  const { duration } = data
  if (!isLength(duration)) return { ...lens, window: null, path: '' }
  const span = view.end - view.start
  const window = readWaveformWindow({
    duration,
    seconds: finite(request.seconds ?? Number.NaN, (view.start + (focus / 100) * span) * duration),
    spanSeconds: (duration * span * width) / 100 / FOCUS_ZOOM,
    anchorRatio: (focus - left) / width,
    detail: data.focusDetail ?? data.detail,
    overview: data.overview,
  })
  return { ...lens, window, path: waveformWindowPath(window.levels) }
}

/** Where a time of the file lies in the lens, 0 to 1. */
export function lensRatio({ startSeconds, endSeconds }: WaveformWindow, seconds: number): number {
  return endSeconds > startSeconds ? clamp((seconds - startSeconds) / (endSeconds - startSeconds), 0, 1) : 0
}
