import { type RefObject, useCallback } from 'react'
import { ATTRIBUTE } from '../../marks'
import type { LibraryDisplayEntry } from './entries'
import { emptyGridSlotAtPoint } from './grid-geometry'
import { measureGrid } from './use-grid-range'

/**
 * Answers which free slot an element stands for, if any; in the list that is only the row that adds music. A
 * stretch of empty rows is one element: its slot follows from the point, and is written onto it for the import.
 */
export function useSlotAt(
  grid: RefObject<HTMLElement | null>,
  entries: readonly LibraryDisplayEntry[],
  columns: number,
  cardCount: number,
): (element: Element, x: number, y: number) => number | null {
  return useCallback(
    (element, x, y) => {
      if (element.closest('.add-row')) return cardCount
      const stretch = element.closest<HTMLElement>('[data-empty-grid-start]')
      if (stretch && grid.current) {
        const cell = measureGrid(grid.current, columns, entries.length)
        const { emptyGridStart, emptyGridSpan } = stretch.dataset
        const box = cell && { ...cell, top: stretch.getBoundingClientRect().top }
        const slot =
          box &&
          emptyGridSlotAtPoint(entries, Number(emptyGridStart), Number(emptyGridSpan), columns, box, x, y)
        if (slot === null) stretch.removeAttribute(ATTRIBUTE.emptySlot)
        else stretch.setAttribute(ATTRIBUTE.emptySlot, String(slot))
        return slot
      }
      const slot = element.closest(`[${ATTRIBUTE.emptySlot}]`)?.getAttribute(ATTRIBUTE.emptySlot)
      return slot == null ? null : Number(slot)
    },
    [grid, entries, columns, cardCount],
  )
}
