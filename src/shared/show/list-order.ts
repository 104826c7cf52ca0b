/**
 * Types and signatures for reordering a list by id and for stepping through a list or a grid. List
 * items need an `id`; grid cells may be of any type, with null or undefined for empty ones.
 */
export type Placement = 'before' | 'after'
export type GridDirection = 'left' | 'right' | 'up' | 'down'

interface Item {
  readonly id: string
}

export declare function reorderById<T extends Item>(
  items: readonly T[],
  sourceId: string,
  targetId: string,
  placement: Placement,
): T[]
export declare function nextSequentialItem<T extends Item>(
  items: readonly T[],
  currentId: string | null | undefined,
  eligible?: (item: T) => boolean,
): T | undefined
export declare function gridNavigationItemIndex<T>(
  cells: readonly (T | null | undefined)[],
  current: number,
  columns: number,
  direction: GridDirection,
  accepts?: (item: T) => boolean,
): number
