import type { UiPreferences } from '#shared/preferences/ui-preferences'
import { clamp } from '#shared/values'
import type { LibraryDisplayEntry } from './entries'

/** Row pitch of the list in px, until one has been measured. */
export const LIST_ROW_HEIGHTS: Readonly<Record<UiPreferences['libraryListSize'], number>> = {
  compact: 36,
  standard: 48,
  comfortable: 64,
  expanded: 80,
}
export const LIST_ROW_GAP = 4
/** Room between the list and the edges of its viewport. */
export const LIST_INSET = 3
const LIST_OVERSCAN = 6
const GRID_OVERSCAN = 2
/** One step of a wheel or controller. */
const MAX_WHEEL_STEP = 480

/** A half-open range of display indices. */
export interface Range {
  readonly start: number
  readonly end: number
}

export interface GridRange extends Range {
  /** The rows that touch the viewport; start and end add those that are drawn ahead. */
  readonly visibleStart: number
  readonly visibleEnd: number
}

/** Several empty rows in a row, drawn as one element. */
export interface EmptyRowSpacer {
  /** Display index of its first cell. */
  readonly index: number
  readonly rows: number
  readonly slots: number
}

const finite = (...values: number[]) => values.every(Number.isFinite)

// ---- the list ----

/** A row's place, from the top of the list body. */
export function listRowBox(
  index: number,
  rowHeight: number,
  gap = LIST_ROW_GAP,
): { top: number; height: number } {
  const pitch = Math.max(1, rowHeight)
  return { top: Math.max(0, index) * pitch, height: Math.max(1, pitch - Math.max(0, gap)) }
}

/** The rows to draw. */
export function listWindow(
  count: number,
  scrollTop: number,
  viewHeight: number,
  rowHeight: number,
  overscan = LIST_OVERSCAN,
): Range {
  const pitch = Math.max(1, rowHeight)
  const top = Math.max(0, scrollTop)
  const start = clamp(Math.floor(top / pitch) - overscan, 0, count)
  const bottom = top + Math.max(0, viewHeight)
  return { start, end: Math.max(start, Math.min(count, Math.ceil(bottom / pitch) + overscan)) }
}

/** Brings a row just inside the nearer edge; one that is in view moves nothing. */
export function listScrollForIndex(
  index: number,
  scrollTop: number,
  viewHeight: number,
  rowHeight: number,
  { inset = 0, offset = 0, gap = 0 }: { inset?: number; offset?: number; gap?: number } = {},
): number {
  const edge = Math.max(0, inset)
  const box = listRowBox(index, rowHeight, gap)
  const top = Math.max(0, offset) + box.top
  if (top < scrollTop + edge) return Math.max(0, top - edge)
  const bottom = top + box.height
  return bottom > scrollTop + viewHeight - edge ? Math.max(0, bottom + edge - viewHeight) : scrollTop
}

/** The rows that a span of the list body touches. */
export function listMarqueeRange(
  count: number,
  rowHeight: number,
  top: number,
  bottom: number,
  gap: number,
): Range {
  const pitch = Math.max(1, rowHeight)
  const start = clamp(Math.floor((top + Math.max(0, gap)) / pitch), 0, count)
  return { start, end: Math.max(start, clamp(Math.ceil(bottom / pitch), 0, count)) }
}

// ---- scrolling ----

/** A card that begins to play stays where it is in the upper half, and else comes to the middle. */
export function playbackFollowScroll(
  top: number,
  height: number,
  scrollTop: number,
  viewHeight: number,
  scrollHeight: number,
  inset = LIST_INSET,
): number {
  if (!finite(top, height, scrollTop, viewHeight, scrollHeight, inset)) return scrollTop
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
  if (typeof delta !== 'number' || !finite(delta, scrollTop, viewHeight, scrollHeight) || viewHeight <= 0) {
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
  if (!finite(...Object.values(view), elapsedMs)) return scrollTop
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

// ---- the grid ----

export function gridContentWindow(
  count: number,
  columns: number,
  scrollTop: number,
  viewHeight: number,
  rowPitch: number,
  gridOffset = 0,
  overscan = GRID_OVERSCAN,
): GridRange {
  const cols = Math.max(1, Math.floor(columns))
  const pitch = Math.max(1, rowPitch)
  const rows = Math.ceil(Math.max(0, count) / cols)
  const first = clamp(Math.floor((scrollTop - gridOffset) / pitch), 0, rows)
  const end = Math.ceil((scrollTop + Math.max(0, viewHeight) - gridOffset) / pitch)
  const last = Math.max(first, Math.min(rows, end))
  return {
    start: Math.max(0, first - overscan) * cols,
    end: Math.min(count, (last + overscan) * cols),
    visibleStart: first * cols,
    visibleEnd: Math.min(count, last * cols),
  }
}

/** What to draw in place of all entries: their indices, and a spacer for each stretch of empty rows out of view. */
export function windowEmptyGridRows(
  entries: readonly LibraryDisplayEntry[],
  columns: number,
  start: number,
  end: number,
  addTrackSlot: number,
): (number | EmptyRowSpacer)[] {
  const collapsible = (index: number) => {
    // The first row stays, so that one cell can always be measured.
    if (index < columns || index + columns > entries.length) return false
    if (index < end && index + columns > start) return false
    for (let at = index; at < index + columns; at += 1) {
      const entry = entries[at]!
      if (entry.kind !== 'empty' || entry.baseIndex === addTrackSlot) return false
    }
    return true
  }
  const drawn: (number | EmptyRowSpacer)[] = []
  for (let index = 0; index < entries.length; ) {
    let rows = 0
    if (index % columns === 0) while (collapsible(index + rows * columns)) rows += 1
    if (rows > 1) {
      drawn.push({ index, rows, slots: rows * columns })
      index += rows * columns
    } else {
      drawn.push(index)
      index += 1
    }
  }
  return drawn
}

export interface CellBox {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
  readonly columnGap: number
  readonly rowGap: number
}

/**
 * The cell of a spacer under a point, as the logical slot that drops and menus mean.
 * None between the cells.
 */
export function emptyGridSlotAtPoint(
  entries: readonly LibraryDisplayEntry[],
  first: number,
  slots: number,
  columns: number,
  box: CellBox,
  x: number,
  y: number,
): number | null {
  const right = x - box.left
  const down = y - box.top
  const columnPitch = box.width + box.columnGap
  const rowPitch = box.height + box.rowGap
  if (!finite(right, down, columnPitch, rowPitch)) return null
  if (right < 0 || down < 0 || columnPitch <= 0 || rowPitch <= 0) return null
  const column = Math.floor(right / columnPitch)
  const row = Math.floor(down / rowPitch)
  const at = row * columns + column
  if (column >= columns || at >= slots) return null
  if (right - column * columnPitch >= box.width || down - row * rowPitch >= box.height) return null
  const entry = entries[first + at]
  return entry?.kind === 'empty' ? entry.baseIndex : null
}

// ---- where the arrow keys go on after scrolling ----

/** Touching an edge is not enough. */
export function intersectsLibraryViewport(
  top: number,
  bottom: number,
  viewTop: number,
  viewHeight: number,
): boolean {
  return (
    finite(top, bottom, viewTop, viewHeight) &&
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
    finite(top, bottom, viewTop, viewHeight, inset) &&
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
