import { patched } from '../../values'
import { allGridTracks, hasAllTrackSlots, normalizeAllTrackSlots } from '../cells/all-music-cells'
import { CELL_FIELDS, GRID_CELLS, isCell, joinGrid, replaceCards } from '../cells/cells'
import { reorderById } from '../cells/list-order'
import type { Project, Track } from '../records'

/** An exact cell of a category's grid or of the all-music grid. */
export interface CellPlacement {
  readonly scope: 'category' | 'all'
  readonly slot: number
}

/** A new card that wants this cell of one grid, and the end of the other. */
export function wantingCell(card: Track, scope: CellPlacement['scope'], cell: number | undefined): Track {
  return patched<Track>(card, { slot: undefined, allSlot: undefined, [CELL_FIELDS[scope]]: cell })
}

/** The show's cards and behind them the new ones, with their cells in their categories. */
function joinCategories(tracks: readonly Track[], cards: readonly Track[]): Track[] {
  const categories = new Set(cards.map(({ categoryId }) => categoryId))
  const settled = [...categories].flatMap((id) => {
    const mates = tracks.filter(({ categoryId }) => categoryId === id)
    const tail = mates.reduce((cell, { slot = 0 }) => Math.max(cell, slot + 1), 0)
    const arrivals = cards
      .filter(({ categoryId }) => categoryId === id)
      .map((card, index) => ({ card, cell: card.slot ?? tail + index }))
    return joinGrid(mates, arrivals, 'slot')
  })
  return replaceCards([...tracks, ...cards], settled)
}

/**
 * Inserts new cards together, or none of them (null) when the show has one already or its all-music grid lacks
 * room. They carry the cells that they want, `slot` and `allSlot`; without one they go to the end of that grid.
 */
export function insertCards(project: Project, cards: readonly Track[]): Project | null {
  const tracks = joinCategories(project.tracks, cards)
  if (new Set(tracks.map(({ id }) => id)).size < tracks.length) return null
  const arrivals = tracks
    .slice(project.tracks.length)
    .flatMap((card) => (card.allSlot === undefined ? [] : [{ card, cell: card.allSlot }]))
  if (arrivals.length === 0 && !hasAllTrackSlots(tracks)) return { ...project, tracks }
  if (tracks.length > GRID_CELLS) return null
  const arriving = new Set(arrivals.map(({ card }) => card))
  const others = tracks.filter((card) => !arriving.has(card))
  const grid = joinGrid(normalizeAllTrackSlots(others, true), arrivals, 'allSlot')
  return isCell(grid.at(-1)!.allSlot) ? { ...project, tracks: grid } : null
}

/**
 * Inserts a new card: at an exact cell, else right after the anchor, else at the end. The very show comes
 * back when the card can't be placed.
 */
export function insertCueNote(
  project: Project,
  track: Track,
  anchorId: string | null,
  placement?: CellPlacement,
): Project {
  if (placement) {
    if (!isCell(placement.slot)) return project
    return insertCards(project, [wantingCell(track, placement.scope, placement.slot)]) ?? project
  }
  const anchor = allGridTracks(project.tracks).find(({ id }) => id === anchorId)
  const card = patched<Track>(track, {
    slot: anchor?.categoryId === track.categoryId ? (anchor.slot ?? 0) + 1 : undefined,
    allSlot: anchor?.allSlot === undefined ? undefined : anchor.allSlot + 1,
  })
  const placed = insertCards(project, [card])
  if (!placed) return project
  // Without an all-music grid the stored order is that view's order.
  return anchor && anchor.allSlot === undefined
    ? { ...placed, tracks: reorderById(placed.tracks, card.id, anchor.id, 'after') }
    : placed
}
