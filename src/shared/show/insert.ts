import { hasAllTrackSlots, normalizeAllTrackSlots, placeAllTrackAtSlot } from './all-music-cells'
import { GRID_CELLS, isCell, openCell, replaceCards, withCell } from './cells'
import type { Project, Track } from './records'

/** An exact cell of a category's grid or of the all-music grid. */
export interface CellPlacement {
  readonly scope: 'category' | 'all'
  readonly slot: number
}

/** Gives the new card its cell in its category; the occupied run in its way moves one cell up. */
function insertInCategory(
  tracks: readonly Track[],
  track: Track,
  anchor: Track | undefined,
  placement: CellPlacement | undefined,
): { tracks: readonly Track[]; card: Track } {
  const mates = tracks.filter(({ categoryId }) => categoryId === track.categoryId)
  const cellAfter = (card: Track) => (card.slot ?? 0) + 1
  const tail = () => mates.reduce((cell, card) => Math.max(cell, cellAfter(card)), 0)
  const cell =
    placement?.scope === 'category'
      ? placement.slot
      : !placement && anchor?.categoryId === track.categoryId
        ? cellAfter(anchor)
        : tail()
  const { cards, gap } = openCell(mates, 'slot', cell)
  return {
    tracks: gap === cell ? tracks : replaceCards(tracks, cards),
    card: withCell(withCell(track, 'slot', cell), 'allSlot', undefined),
  }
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
  if (project.tracks.some(({ id }) => id === track.id)) return project
  if (placement && !isCell(placement.slot)) return project
  const anchor = placement ? undefined : project.tracks.find(({ id }) => id === anchorId)
  const { tracks, card } = insertInCategory(project.tracks, track, anchor, placement)
  if (placement?.scope !== 'all' && !hasAllTrackSlots(tracks)) {
    const position = anchor ? tracks.findIndex(({ id }) => id === anchorId) + 1 : tracks.length
    return { ...project, tracks: tracks.toSpliced(position, 0, card) }
  }
  if (tracks.length >= GRID_CELLS) return project
  if (placement?.scope !== 'all' && !anchor) {
    return { ...project, tracks: normalizeAllTrackSlots([...tracks, card]) }
  }
  const grid = normalizeAllTrackSlots(tracks, true)
  const cell = placement?.slot ?? grid.find(({ id }) => id === anchorId)!.allSlot! + 1
  const placed = placeAllTrackAtSlot(grid, card, cell)
  return placed.length > grid.length ? { ...project, tracks: placed } : project
}
