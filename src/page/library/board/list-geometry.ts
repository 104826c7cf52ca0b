import type { UiPreferences } from '#shared/preferences/ui-preferences'
import { clamp } from '#shared/values'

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

/** A half-open range of display indices. */
export interface Range {
  readonly start: number
  readonly end: number
}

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
