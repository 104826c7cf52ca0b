import { allGridTracks } from '../cells/all-music-cells'
import { type CellField, isCell, joinGrid, redealCells, replaceCards, withCell } from '../cells/cells'
import type { Placement } from '../cells/list-order'
import { categoryItems, sortModeOf } from '../order/order'
import type { Project, ShowView, Track } from '../records'

export type GroupTarget =
  | { readonly anchorId: string; readonly placement: Placement; readonly slot?: never }
  | { readonly slot: number; readonly anchorId?: never; readonly placement?: never }

/** The view's order with the block before or after the anchor; the view's cells stay the same. */
function moveToAnchor(
  order: readonly Track[],
  block: readonly Track[],
  rest: readonly Track[],
  target: { anchorId: string; placement: Placement },
  field: CellField,
): Track[] | null {
  const anchor = rest.findIndex(({ id }) => id === target.anchorId)
  if (anchor < 0) return null
  const position = target.placement === 'after' ? anchor + 1 : anchor
  return redealCells(order, rest.toSpliced(position, 0, ...block), field)
}

/** The block on consecutive cells from `slot`; the cards behind move up only as far as needed. */
function moveToCell(
  order: readonly Track[],
  sources: ReadonlySet<string>,
  slot: number,
  field: CellField,
): Track[] | null {
  if (!isCell(slot)) return null
  const cards = order.map((card, position) => withCell(card, field, card[field] ?? position))
  const block = cards.filter(({ id }) => sources.has(id)).map((card) => ({ card, cell: slot }))
  const rest = cards.filter(({ id }) => !sources.has(id))
  const moved = joinGrid(rest, block, field)
  return isCell(moved.at(-1)![field]) ? moved : null
}

/**
 * Moves the selected cards of a view together, in their order there. Only a show sorted by hand has places
 * to move to; a move that isn't possible answers the very show.
 */
export function moveTrackGroup(
  project: Project,
  view: ShowView,
  sourceIds: readonly string[],
  target: GroupTarget,
): Project {
  if (sortModeOf(project) !== 'manual') return project
  const field: CellField = view === null ? 'allSlot' : 'slot'
  const order = view === null ? allGridTracks(project.tracks) : categoryItems(project, view)
  const sources = new Set(sourceIds)
  const block = order.filter(({ id }) => sources.has(id))
  if (block.length === 0 || block.length < sources.size) return project
  const rest = order.filter(({ id }) => !sources.has(id))
  const moved =
    target.slot === undefined
      ? moveToAnchor(order, block, rest, target, field)
      : moveToCell(order, sources, target.slot, field)
  if (!moved) return project
  const tracks = view === null ? moved : replaceCards(project.tracks, moved)
  return tracks.every((card, index) => card === project.tracks[index]) ? project : { ...project, tracks }
}
