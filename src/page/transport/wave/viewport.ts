import { clamp } from '#shared/values'

/** The visible part of a card's waveform, as fractions of its duration. */
export interface WaveformViewport {
  readonly start: number
  readonly end: number
}

/** The one value for "the whole card". */
export const FULL_WAVEFORM: WaveformViewport = { start: 0, end: 1 }

const TINY = 1e-9
const MAX_ZOOM = 1024
/** Seconds of music that still fill the waveform. */
const SHORTEST_VIEW = 0.25
const MAX_WHEEL = 240

export const hasLength = (duration: number | undefined): duration is number =>
  duration !== undefined && Number.isFinite(duration) && duration > 0

export const spanOf = ({ start, end }: WaveformViewport) => Math.max(TINY, end - start)

/** From a place in the card to a place on screen; below 0 or above 1 it can't be seen. */
export const viewRatio = (ratio: number, viewport: WaveformViewport) =>
  (ratio - viewport.start) / spanOf(viewport)

/** From a place on screen to a place in the card. */
export const trackRatio = (ratio: number, { start, end }: WaveformViewport) =>
  start + clamp(ratio, 0, 1) * (end - start)

/** Zooms around a place in the card: it stays where it is on screen, or comes to the middle. */
export function scaleWaveformViewport(
  viewport: WaveformViewport,
  factor: number,
  anchor: number,
  duration: number,
): WaveformViewport {
  if (!hasLength(duration)) return FULL_WAVEFORM
  if (!Number.isFinite(factor) || factor <= 0) return viewport
  const most = Math.max(1, Math.min(MAX_ZOOM, duration / SHORTEST_VIEW))
  const zoom = clamp(factor / spanOf(viewport), 1, most)
  if (zoom <= 1 + TINY) return FULL_WAVEFORM
  const span = 1 / zoom
  const position = Number.isFinite(anchor) ? clamp(anchor, 0, 1) : 0.5
  const seen = position >= viewport.start && position <= viewport.end
  const place = seen ? viewRatio(position, viewport) : 0.5
  const start = clamp(position - place * span, 0, 1 - span)
  return { start, end: start + span }
}

/** Some systems turn a wheel into a horizontal one while Shift is held: the longer way counts. */
export function waveformWheelFactor({
  deltaX,
  deltaY,
  deltaMode,
}: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>): number {
  const delta = Math.abs(deltaY) >= Math.abs(deltaX) ? deltaY : deltaX
  if (!Number.isFinite(delta) || delta === 0) return 1
  const pixels = delta * ([1, 16, 240][deltaMode] ?? 1)
  return Math.exp(-clamp(pixels, -MAX_WHEEL, MAX_WHEEL) * 0.004)
}

export function scaleWaveformAmplitude(scale: number, factor: number): number {
  return Number.isFinite(factor) && factor > 0 ? clamp(scale * factor, 0.25, 4) : scale
}

export interface DragPosition {
  /** Of the pointer, in pixels. */
  readonly x: number
  readonly seconds: number
}

/** At most two seconds on 280 pixels. */
const FINE_RATE = 2 / 280

/** Where a dragged point stands after the pointer moved on; `duration` is what the width shows. */
export function advanceWaveformDrag(
  position: DragPosition,
  x: number,
  duration: number,
  width: number,
  fine: boolean,
): number {
  const rate = Math.max(0, duration) / Math.max(1, width)
  return position.seconds + (x - position.x) * (fine ? Math.min(rate / 8, FINE_RATE) : rate)
}

/** The time of the file at a place on screen. */
function waveformSourceSeconds(ratio: number, duration: number, viewport: WaveformViewport): number {
  if (!hasLength(duration)) return 0
  const place = (value: number, low: number, otherwise: number) =>
    clamp(Number.isFinite(value) ? value : otherwise, low, 1)
  const start = place(viewport.start, 0, 0)
  const end = place(viewport.end, start, 1)
  return clamp((start + place(ratio, 0, 0) * (end - start)) * duration, 0, duration)
}

export interface WaveformTick {
  /** On screen. */
  readonly ratio: number
  readonly seconds: number
}

export function waveformTimeTicks(duration: number, viewport: WaveformViewport): WaveformTick[] {
  if (!hasLength(duration)) return []
  return [0.25, 0.5, 0.75].map((ratio) => ({
    ratio,
    seconds: waveformSourceSeconds(ratio, duration, viewport),
  }))
}

/** Where a time stands on screen. The window's edge never pretends to be a point beyond it. */
export function waveformCueRatio(
  seconds: number,
  duration: number,
  viewport: WaveformViewport,
): number | null {
  if (!Number.isFinite(seconds) || !hasLength(duration)) return null
  const local = viewRatio(seconds / duration, viewport)
  return local < -TINY || local > 1 + TINY ? null : clamp(local, 0, 1)
}

/** Which part of a label stands at its point. */
export type LabelEdge = 'start' | 'center' | 'end'

export function waveformCueLabelEdge(ratio: number): LabelEdge {
  if (ratio < 0.16) return 'start'
  return ratio > 0.84 ? 'end' : 'center'
}
