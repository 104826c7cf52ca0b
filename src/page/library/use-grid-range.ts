import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type CellBox, type GridRange, gridContentWindow } from './geometry'

/** Sizes below which a card gives something up, in px at an interface scale of 100 %. */
const WIDTH_STEPS = [110, 120, 150, 154, 160, 170, 190, 192]
const HEIGHT_STEPS = [54, 65, 72, 75, 94, 96, 106, 124, 130, 134, 140]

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
  columns: number
  gridRows: number
  count: number
  /** Another one means another list, whose range is not known yet. */
  scopeKey: string
  /** Cards are shown in a grid at all. */
  active: boolean
}

/** Which cells to draw in full, following the scrolling; and the steps that the cards' sizes lie below. */
export function useGridRange({ viewport, grid, columns, gridRows, count, scopeKey, active }: GridView) {
  const [known, setKnown] = useState<{ key: string; range: GridRange } | null>(null)
  const measured = useRef({ pitch: 1, offset: 0 })

  const refresh = useCallback(() => {
    const view = viewport.current
    if (!view || !grid.current || !active) return
    const { pitch, offset } = measured.current
    const range = gridContentWindow(count, columns, view.scrollTop, view.clientHeight, pitch, offset)
    setKnown((last) =>
      last?.key === scopeKey && sameRange(last.range, range) ? last : { key: scopeKey, range },
    )
  }, [viewport, grid, columns, count, scopeKey, active])

  const measure = useCallback(() => {
    const view = viewport.current
    const box = active && grid.current && measureGrid(grid.current, columns, count)
    if (!view || !box) return
    const offset = box.top - view.getBoundingClientRect().top + view.scrollTop
    measured.current = { pitch: box.height + box.rowGap, offset }
    writeSteps(grid.current!, box)
    refresh()
  }, [viewport, grid, columns, count, refresh, active])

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

function writeSteps(grid: HTMLElement, { width, height }: GridBox): void {
  const scale = Number.parseFloat(getComputedStyle(grid).getPropertyValue('--scale')) || 1
  const below = (steps: number[], size: number) => steps.filter((step) => step >= size / scale).join(' ')
  grid.dataset.musicMaxWidth = below(WIDTH_STEPS, width)
  grid.dataset.musicMaxHeight = below(HEIGHT_STEPS, height)
}
