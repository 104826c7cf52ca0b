import { patched } from '../values'
import { MAX_CATEGORY_TRACK_SLOT, type Track } from './records'

/** The field that holds a card's cell: in its category's grid, or in the all-music grid. */
export type CellField = 'slot' | 'allSlot'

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

/**
 * Frees a cell of one grid: the occupied run from it up to the first gap moves one cell up, all other cards
 * stay the very records. The run may end past the last cell; `gap` tells.
 */
export function openCell(
  cards: readonly Track[],
  field: CellField,
  cell: number,
): { cards: Track[]; gap: number } {
  const cellOf = (card: Track) => card[field] ?? 0
  const gap = nextGap(new Set(cards.map(cellOf)), cell)
  const inRun = (card: Track) => cellOf(card) >= cell && cellOf(card) < gap
  return { cards: cards.map((card) => (inRun(card) ? withCell(card, field, cellOf(card) + 1) : card)), gap }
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
