import { allFinite, clamp } from '#shared/values'
import { LIST_INSET } from './list-geometry'

/** One step of a wheel or controller. */
const MAX_WHEEL_STEP = 480

/** A card that begins to play stays where it is in the upper half, and else comes to the middle. */
export function playbackFollowScroll(
  top: number,
  height: number,
  scrollTop: number,
  viewHeight: number,
  scrollHeight: number,
  inset = LIST_INSET,
): number {
  if (!allFinite(top, height, scrollTop, viewHeight, scrollHeight, inset)) return scrollTop
  if (height <= 0 || viewHeight <= 0) return scrollTop
  const centre = top + height / 2
  const inUpperHalf = top >= scrollTop + Math.max(0, inset) && centre <= scrollTop + viewHeight / 2
  return inUpperHalf ? scrollTop : clamp(centre - viewHeight / 2, 0, Math.max(0, scrollHeight - viewHeight))
}

export function libraryWheelScrollTop(
  delta: unknown,
  scrollTop: number,
  viewHeight: number,
  scrollHeight: number,
): number {
  if (
    typeof delta !== 'number' ||
    !allFinite(delta, scrollTop, viewHeight, scrollHeight) ||
    viewHeight <= 0
  ) {
    return scrollTop
  }
  const next = scrollTop + clamp(delta, -MAX_WHEEL_STEP, MAX_WHEEL_STEP)
  return clamp(next, 0, Math.max(0, scrollHeight - viewHeight))
}

/** How near the edge the viewport begins to scroll under a marquee, and how fast, in px a second. */
const EDGE = 36
const EDGE_SPEED = 80
const EDGE_ACCELERATION = 480
/** A frame that comes late never jumps. */
const MAX_EDGE_STEP_MS = 48

export interface MarqueeView {
  readonly clientX: number
  readonly clientY: number
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
  readonly scrollTop: number
  readonly scrollHeight: number
  readonly clientHeight: number
}

export function marqueeEdgeScrollTop(view: MarqueeView, elapsedMs: number): number {
  const { clientX, clientY, left, right, top, bottom, scrollTop, scrollHeight, clientHeight } = view
  if (!allFinite(...Object.values(view), elapsedMs)) return scrollTop
  if (clientHeight <= 0 || bottom <= top || right <= left || elapsedMs <= 0) return scrollTop
  const edge = Math.min(EDGE, clientHeight / 3) * ((bottom - top) / clientHeight)
  if (clientX < left - edge || clientX > right + edge) return scrollTop
  const above = top + edge - clientY
  const below = clientY - (bottom - edge)
  if (above <= 0 && below <= 0) return scrollTop
  const depth = clamp((above > 0 ? above : below) / edge, 0, 1)
  const step = ((EDGE_SPEED + EDGE_ACCELERATION * depth) * Math.min(MAX_EDGE_STEP_MS, elapsedMs)) / 1000
  return clamp(scrollTop + (above > 0 ? -step : step), 0, Math.max(0, scrollHeight - clientHeight))
}

/** Touching an edge is not enough. */
export function intersectsLibraryViewport(
  top: number,
  bottom: number,
  viewTop: number,
  viewHeight: number,
): boolean {
  return (
    allFinite(top, bottom, viewTop, viewHeight) &&
    bottom > top &&
    viewHeight > 0 &&
    bottom > viewTop &&
    top < viewTop + viewHeight
  )
}

export function fullyWithinLibraryViewport(
  top: number,
  bottom: number,
  viewTop: number,
  viewHeight: number,
  inset = LIST_INSET,
): boolean {
  const edge = Math.max(0, inset)
  return (
    allFinite(top, bottom, viewTop, viewHeight, inset) &&
    bottom > top &&
    viewHeight > 0 &&
    top >= viewTop + edge &&
    bottom <= viewTop + viewHeight - edge
  )
}

/**
 * Undefined while the card that the arrows start from is in view. Else the first music card that is wholly in
 * view, or -1: after scrolling away, a key must never jump back to where the operator was.
 */
export function viewportSelectionFallback(
  anchor: number,
  inView: readonly number[],
  isMusic: (index: number) => boolean,
  fullyInView: readonly number[] = inView,
): number | undefined {
  if (anchor >= 0 && inView.includes(anchor)) return undefined
  return fullyInView.find(isMusic) ?? -1
}
