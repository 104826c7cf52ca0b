import { patched } from '../../values'
import { MAX_CATEGORY_TRACK_SLOT, type Track } from '../records'

/** The field that holds a card's cell: in its category's grid, or in the all-music grid. */
export type CellField = 'slot' | 'allSlot'

/** Where the grid of a view keeps its cells. */
export const CELL_FIELDS = { category: 'slot', all: 'allSlot' } as const

/** Cells of one grid. */
export const GRID_CELLS = MAX_CATEGORY_TRACK_SLOT + 1

export function isCell(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) >= 0 && (value as number) <= MAX_CATEGORY_TRACK_SLOT
}

export function withCell(track: Track, field: CellField, cell: number | undefined): Track {
  return track[field] === cell ? track : patched<Track>(track, { [field]: cell })
}

/** The lowest cell from `start` on that is not taken. */
export function nextGap(taken: ReadonlySet<unknown>, start: number): number {
  let cell = start
  while (taken.has(cell)) cell += 1
  return cell
}

/** A card that comes into a grid, and the cell that it wants. */
export interface Arrival {
  readonly card: Track
  readonly cell: number
}

/**
 * The cards of a grid with new ones among them, by cell. New cards that want the same cell stand in a row from
 * there; what is in their way moves up only as far as needed, be it past the last cell. Cards without a cell
 * are left out.
 */
export function joinGrid(cards: readonly Track[], arrivals: readonly Arrival[], field: CellField): Track[] {
  const settled = cards.flatMap((card) => {
    const cell = card[field]
    return cell === undefined ? [] : [{ card, cell }]
  })
  let free = 0
  return [...arrivals, ...settled]
    .sort((a, b) => a.cell - b.cell)
    .map(({ card, cell: wanted }) => {
      const cell = Math.max(wanted, free)
      free = cell + 1
      return withCell(card, field, cell)
    })
}

/** Deals the cells of the old order to the cards of the new one, by position: the gaps stay where they are. */
export function redealCells(before: readonly Track[], after: readonly Track[], field: CellField): Track[] {
  return after.map((card, position) => withCell(card, field, before[position]?.[field]))
}

/** The list with the changed cards in the places of their old records. */
export function replaceCards(tracks: readonly Track[], changed: readonly Track[]): Track[] {
  const records = new Map(changed.map((card) => [card.id, card]))
  return tracks.map((track) => records.get(track.id) ?? track)
}
