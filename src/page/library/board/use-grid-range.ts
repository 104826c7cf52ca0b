import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type CellBox, type GridRange, gridContentWindow } from './grid-geometry'

/** Sizes below which a card gives something up, in px at an interface scale of 100 %. */
const WIDTH_STEPS = [110, 120, 150, 154, 160, 170, 190, 192]
const HEIGHT_STEPS = [54, 65, 72, 75, 94, 96, 106, 124, 130, 134, 140]
/** Rows never get lower, and cards that say where they come from need more. */
const MIN_ROW = 56
const MIN_LABELLED_ROW = 128

/** Every cell's place follows from this box, of the first cell: none but the grid itself is ever measured. */
export interface GridBox extends CellBox {
  readonly columns: number
}

/** Relative to the window; none while the grid is not laid out. */
export function measureGrid(grid: HTMLElement, columns: number, count: number): GridBox | null {
  const { left, top, width, height } = grid.getBoundingClientRect()
  const gap = Number.parseFloat(getComputedStyle(grid).rowGap) || 0
  const rows = Math.ceil(count / columns)
  if (width === 0 || height === 0 || rows === 0) return null
  return {
    columns,
    left,
    top,
    width: (width + gap) / columns - gap,
    height: (height + gap) / rows - gap,
    columnGap: gap,
    rowGap: gap,
  }
}

interface GridView {
  viewport: RefObject<HTMLElement | null>
  grid: RefObject<HTMLElement | null>
  /** Cards say where they come from. */
  labelled: boolean
  columns: number
  gridRows: number
  count: number
  /** Another one means another list, whose range is not known yet. */
  scopeKey: string
  /** Cards are shown in a grid at all. */
  active: boolean
}

/** Which cells to draw in full, following the scrolling; and the steps that the cards' sizes lie below. */
export function useGridRange(view: GridView) {
  const { viewport, grid, labelled, columns, gridRows, count, scopeKey, active } = view
  const [known, setKnown] = useState<{ key: string; range: GridRange } | null>(null)
  const measured = useRef({ pitch: 1, offset: 0 })

  const refresh = useCallback(() => {
    if (!viewport.current || !grid.current || !active) return
    const { scrollTop, clientHeight } = viewport.current
    const { pitch, offset } = measured.current
    const range = gridContentWindow(count, columns, scrollTop, clientHeight, pitch, offset)
    setKnown((last) =>
      last?.key === scopeKey && sameRange(last.range, range) ? last : { key: scopeKey, range },
    )
  }, [viewport, grid, columns, count, scopeKey, active])

  const measure = useCallback(() => {
    const element = grid.current
    const room = viewport.current?.getBoundingClientRect()
    if (!active || !element || !room?.height) return
    const scale = Number.parseFloat(getComputedStyle(element).getPropertyValue('--scale')) || 1
    const gap = Number.parseFloat(getComputedStyle(element).rowGap) || 0
    const filling = (room.height + gap) / gridRows - gap
    const least = labelled ? MIN_LABELLED_ROW : MIN_ROW
    // A larger interface scale asks for no more than can be seen at once.
    const row = Math.max(filling, Math.min(least * scale, Math.max(least, room.height)))
    element.style.setProperty('--row', `${row}px`)
    const box = measureGrid(element, columns, count)
    if (!box) return
    measured.current = { pitch: row + gap, offset: box.top - room.top + viewport.current!.scrollTop }
    Object.assign(element.dataset, cardSteps(box.width / scale, row / scale))
    refresh()
  }, [viewport, grid, labelled, columns, gridRows, count, refresh, active])

  useLayoutEffect(measure, [measure])
  useEffect(() => {
    if (!active || !viewport.current || !grid.current || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(measure)
    observer.observe(viewport.current)
    observer.observe(grid.current)
    return () => observer.disconnect()
  }, [viewport, grid, measure, active])

  const range = known?.key === scopeKey ? known.range : firstRange(columns, gridRows, count)
  return { range, refresh }
}

const sameRange = (a: GridRange, b: GridRange) =>
  a.start === b.start && a.end === b.end && a.visibleStart === b.visibleStart && a.visibleEnd === b.visibleEnd

const firstRange = (columns: number, gridRows: number, count: number): GridRange => ({
  start: 0,
  end: Math.min(count, columns * (gridRows + 3)),
  visibleStart: 0,
  visibleEnd: Math.min(count, columns * (gridRows + 1)),
})

/** What the styles of the cards know their size by, in px at an interface scale of 100 %. */
export function cardSteps(width: number, height: number): { musicMaxWidth: string; musicMaxHeight: string } {
  const below = (steps: number[], size: number) => steps.filter((step) => step >= size).join(' ')
  return { musicMaxWidth: below(WIDTH_STEPS, width), musicMaxHeight: below(HEIGHT_STEPS, height) }
}
