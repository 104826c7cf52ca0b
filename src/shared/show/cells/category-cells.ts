import { MAX_CATEGORY_TRACK_SLOT, type Track } from '../records'
import { GRID_CELLS, isCell, nextGap, redealCells, replaceCards, withCell } from './cells'
import { type Placement, reorderById } from './list-order'

/** Orders cards by their category cell; a missing one counts as 0. */
export function compareCategorySlots(a: Pick<Track, 'slot'>, b: Pick<Track, 'slot'>): number {
  return (a.slot ?? 0) - (b.slot ?? 0)
}

const cardsOf = (tracks: readonly Track[], categoryId: string) =>
  tracks.filter((track) => track.categoryId === categoryId)

/**
 * Gives every card a cell of its category's grid. Valid cells stay, gaps included; of two cards on one cell
 * the one stored first keeps it, and cards without a cell fill the lowest gaps.
 */
export function normalizeTrackSlots(tracks: readonly Track[]): Track[] {
  const grids = new Map<string, { size: number; taken: Set<unknown>; next: number }>()
  for (const { categoryId } of tracks) {
    const grid = grids.get(categoryId)
    if (grid) grid.size += 1
    else grids.set(categoryId, { size: 1, taken: new Set(), next: 0 })
  }
  const settled = tracks.map(({ categoryId, slot }) => {
    const { size, taken } = grids.get(categoryId)!
    // A category with more cards than cells is numbered through, past the last cell.
    if (size > GRID_CELLS || !isCell(slot) || taken.has(slot)) return false
    taken.add(slot)
    return true
  })
  return tracks.map((track, position) => {
    if (settled[position]) return track
    const grid = grids.get(track.categoryId)!
    const cell = nextGap(grid.taken, grid.next)
    grid.next = cell + 1
    return withCell(track, 'slot', cell)
  })
}

/** Moves a card before or after another of its category; the category's cells stay the same. */
export function insertTrackInCategory(
  tracks: readonly Track[],
  sourceId: string,
  targetId: string,
  categoryId: string,
  placement: Placement,
): Track[] {
  const before = cardsOf(tracks, categoryId)
    .map((card) => withCell(card, 'slot', card.slot ?? 0))
    .sort(compareCategorySlots)
  const after = reorderById(before, sourceId, targetId, placement)
  const moved = after.some((card, position) => card !== before[position])
  return moved ? replaceCards(tracks, redealCells(before, after, 'slot')) : [...tracks]
}

/** Moves a card to a cell of its category; a card that holds the cell makes room, it doesn't swap. */
export function moveTrackToSlot(
  tracks: readonly Track[],
  sourceId: string,
  categoryId: string,
  slot: number,
): Track[] {
  const cards = cardsOf(tracks, categoryId)
  const source = cards.find(({ id }) => id === sourceId)
  const highest = Math.max(MAX_CATEGORY_TRACK_SLOT, cards.length - 1)
  if (!source || !Number.isSafeInteger(slot) || slot < 0 || slot > highest) return [...tracks]
  const holder = cards.find((card) => card !== source && card.slot === slot)
  return holder
    ? insertTrackInCategory(tracks, sourceId, holder.id, categoryId, 'before')
    : replaceCards(tracks, [withCell(source, 'slot', slot)])
}
