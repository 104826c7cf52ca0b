import { MAX_CATEGORY_TRACK_SLOT, type Track } from '../records'
import { GRID_CELLS, isCell, joinGrid, nextGap, redealCells, withCell } from './cells'
import { type Placement, reorderById } from './list-order'

export const isAllTrackSlot = isCell

/** False for a show whose all-music view simply lists the cards in stored order. */
export function hasAllTrackSlots(tracks: readonly Track[]): boolean {
  return tracks.some((track) => isCell(track.allSlot))
}

/**
 * The cards in the order of the all-music grid, each with a cell of its own. As long as no card has a cell
 * the list stays as it is, unless the cells are to be activated.
 */
export function normalizeAllTrackSlots(tracks: readonly Track[], activate = false): Track[] {
  if (!activate && !hasAllTrackSlots(tracks)) return [...tracks]
  if (tracks.length > GRID_CELLS) return tracks.map((track) => withCell(track, 'allSlot', undefined))
  const taken = new Set<number>()
  let tail = -1
  const settled = tracks.map(({ allSlot }) => {
    if (!isCell(allSlot) || taken.has(allSlot)) return false
    taken.add(allSlot)
    tail = Math.max(tail, allSlot)
    return true
  })
  let lowest = 0
  const placed = tracks.map((track, position) => {
    if (settled[position]) return track
    if (tail < MAX_CATEGORY_TRACK_SLOT) {
      tail += 1
      taken.add(tail)
      return withCell(track, 'allSlot', tail)
    }
    // Behind the last cell there is no room: lower gaps are filled then.
    lowest = nextGap(taken, lowest)
    taken.add(lowest)
    return withCell(track, 'allSlot', lowest)
  })
  return placed.sort((a, b) => a.allSlot! - b.allSlot!)
}

export function allGridTracks(tracks: readonly Track[]): Track[] {
  return normalizeAllTrackSlots(tracks)
}

/**
 * Puts a card, new or of the list, exactly on a cell of the all-music grid; the occupied run in its way
 * moves one cell up. The list comes back unchanged where there is no room.
 */
export function placeAllTrackAtSlot(tracks: readonly Track[], track: Track, slot: number): Track[] {
  if (!isCell(slot) || tracks.length > GRID_CELLS) return [...tracks]
  const others = normalizeAllTrackSlots(tracks, true).filter(({ id }) => id !== track.id)
  const placed = joinGrid(others, [{ card: track, cell: slot }], 'allSlot')
  return isCell(placed.at(-1)!.allSlot) ? placed : [...tracks]
}

export function moveTrackToAllSlot(tracks: readonly Track[], id: string, slot: number): Track[] {
  const track = tracks.find((card) => card.id === id)
  return track ? placeAllTrackAtSlot(tracks, track, slot) : [...tracks]
}

/** The all-music order with a card moved before or after another; the occupied cells stay the same. */
export function reorderAllTracks(
  tracks: readonly Track[],
  sourceId: string,
  targetId: string,
  placement: Placement,
): Track[] {
  const before = allGridTracks(tracks)
  return redealCells(before, reorderById(before, sourceId, targetId, placement), 'allSlot')
}
