export type Placement = 'before' | 'after'
export type GridDirection = 'left' | 'right' | 'up' | 'down'

interface Item {
  readonly id: string
}

/** A new list with the source moved next to the target. */
export function reorderById<T extends Item>(
  items: readonly T[],
  sourceId: string,
  targetId: string,
  placement: Placement,
): T[] {
  const source = items.find(({ id }) => id === sourceId)
  const rest = items.filter((item) => item !== source)
  const target = rest.findIndex(({ id }) => id === targetId)
  if (source === undefined || target < 0) return [...items]
  return rest.toSpliced(placement === 'after' ? target + 1 : target, 0, source)
}

/** The next eligible item, round the list once; the current one comes last. */
export function nextSequentialItem<T extends Item>(
  items: readonly T[],
  currentId: string | null | undefined,
  eligible: (item: T) => boolean = () => true,
): T | undefined {
  const current = items.findIndex(({ id }) => id === currentId)
  if (current < 0) return undefined
  return items.slice(current + 1).find(eligible) ?? items.slice(0, current + 1).find(eligible)
}

/**
 * Where an arrow key leads from a cell; empty cells and those not accepted are passed over.
 * Answers an index, or -1 where there is nothing to stand on.
 */
export function gridNavigationItemIndex<T>(
  cells: readonly (T | null | undefined)[],
  current: number,
  columns: number,
  direction: GridDirection,
  accepts: (item: T) => boolean = () => true,
): number {
  const accepted = (cell: T | null | undefined) => cell !== undefined && cell !== null && accepts(cell)
  const here = cells[current]
  if (here === undefined || here === null) return cells.findIndex(accepted)
  const row = Math.max(1, Math.floor(columns))
  const step = { left: -1, right: 1, up: -row, down: row }[direction]
  for (let index = current + step; index >= 0 && index < cells.length; index += step) {
    if (accepted(cells[index])) return index
  }
  return accepted(here) ? current : -1
}
