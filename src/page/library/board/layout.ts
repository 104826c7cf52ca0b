import type { RefObject } from 'react'
import { LIST_INSET, LIST_ROW_GAP, listMarqueeRange, listRowBox, type Range } from './list-geometry'
import { measureGrid } from './use-grid-range'

/** A rectangle in the content of the viewport: it stays where it is while the viewport scrolls. */
export interface ContentBox {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

/** Where each entry lies, drawn or not. */
export interface EntryLayout {
  readonly columns: number
  boxOf(index: number): ContentBox
  /** Entries that may touch a stretch of the content from top to bottom. */
  between(top: number, bottom: number): Range
}

/** Client coordinates become content coordinates by adding these. */
export function contentOffset(viewport: HTMLElement): { x: number; y: number } {
  const { left, top } = viewport.getBoundingClientRect()
  return {
    x: viewport.scrollLeft - left - viewport.clientLeft,
    y: viewport.scrollTop - top - viewport.clientTop,
  }
}

export function gridLayout(
  viewport: HTMLElement,
  grid: HTMLElement,
  columns: number,
  count: number,
): EntryLayout | null {
  const cell = measureGrid(grid, columns, count)
  if (!cell) return null
  const offset = contentOffset(viewport)
  const left = cell.left + offset.x
  const top = cell.top + offset.y
  const rowPitch = cell.height + cell.rowGap
  return {
    columns,
    boxOf(index) {
      const x = left + (index % columns) * (cell.width + cell.columnGap)
      const y = top + Math.floor(index / columns) * rowPitch
      return { left: x, top: y, right: x + cell.width, bottom: y + cell.height }
    },
    between(from, to) {
      const first = Math.max(0, Math.floor((from - top) / rowPitch))
      const end = Math.max(first, Math.floor((to - top) / rowPitch) + 1)
      return { start: Math.min(count, first * columns), end: Math.min(count, end * columns) }
    },
  }
}

export function listLayout(
  viewport: HTMLElement,
  body: HTMLElement,
  pitch: number,
  count: number,
): EntryLayout {
  const { left, right } = body.getBoundingClientRect()
  const { x } = contentOffset(viewport)
  return {
    columns: 1,
    boxOf(index) {
      const { top, height } = listRowBox(index, pitch)
      return { left: left + x, top: LIST_INSET + top, right: right + x, bottom: LIST_INSET + top + height }
    },
    between: (from, to) => listMarqueeRange(count, pitch, from - LIST_INSET, to - LIST_INSET, LIST_ROW_GAP),
  }
}

/** What the gestures of the library read at the moment they need it. */
export interface LibraryView {
  readonly viewport: RefObject<HTMLDivElement | null>
  /** How much of the content is no entry, but room for the bars over the last ones. */
  readonly room: RefObject<number>
  layout(): EntryLayout | null
  /** Draws what has come into view by a scroll position that was set. */
  refresh(): void
}
