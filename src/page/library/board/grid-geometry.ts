import { allFinite, clamp } from '#shared/values'
import type { LibraryDisplayEntry } from './entries'
import type { Range } from './list-geometry'

const GRID_OVERSCAN = 2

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
  if (!allFinite(right, down, columnPitch, rowPitch)) return null
  if (right < 0 || down < 0 || columnPitch <= 0 || rowPitch <= 0) return null
  const column = Math.floor(right / columnPitch)
  const row = Math.floor(down / rowPitch)
  const at = row * columns + column
  if (column >= columns || at >= slots) return null
  if (right - column * columnPitch >= box.width || down - row * rowPitch >= box.height) return null
  const entry = entries[first + at]
  return entry?.kind === 'empty' ? entry.baseIndex : null
}
