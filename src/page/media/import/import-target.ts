import { makeId } from '#shared/show/cards'
import { isAllTrackSlot } from '#shared/show/cells/all-music-cells'
import { sortModeOf } from '#shared/show/order/order'
import type { PlacementTarget } from '#shared/show/places/placement'
import { ATTRIBUTE } from '../../marks'
import type { FileDrag, ImportHost } from './import-host'

/** Where an import puts its cards. */
export interface ImportTarget extends PlacementTarget {
  /** The show had no category: the first cards bring one with them. */
  readonly allowCreateCategory?: boolean
  /** A dropped folder's name, which becomes a category with its first cards. */
  readonly newCategoryName?: string
  /** A song that a phone has sent: one file, which becomes a card only once it is proven to play. */
  readonly inboxItemId?: string
}

/**
 * The place that a drop points at; without a drop the place behind the selected card. None: there is no
 * show to import into.
 */
export function importTarget(
  { state, env }: Pick<ImportHost, 'state' | 'env'>,
  drop?: Pick<FileDrag, 'target' | 'clientX' | 'clientY'>,
): ImportTarget | null {
  const { projects, activeProjectId, activeCategoryId, search, selection } = state()
  const searching = search.trim() !== ''
  const pointed = drop?.target instanceof Element ? drop.target : null
  const card = pointed?.closest(`[${ATTRIBUTE.trackId}]`)
  const onlySelected = !drop && selection.ids.length === 1 ? selection.ids[0] : undefined
  const anchorId = card?.getAttribute(ATTRIBUTE.trackId) ?? onlySelected
  const holdsAnchor = (project: (typeof projects)[number]) => project.tracks.some(({ id }) => id === anchorId)
  // Search results show cards of every show.
  const project = anchorId
    ? projects.find(holdsAnchor)
    : projects.find((candidate) => candidate.id === activeProjectId)
  if (!project) return null

  const anchor = project.tracks.find(({ id }) => id === anchorId)
  const rooms = project.categories.map(({ id }) => id)
  const base = {
    projectId: project.id,
    categoryId:
      [anchor?.categoryId, activeCategoryId].find((id) => id && rooms.includes(id)) ||
      rooms[0] ||
      makeId('category'),
    scope: activeCategoryId !== null || (searching && anchor) ? ('category' as const) : ('all' as const),
    ...(rooms.length === 0 && { allowCreateCategory: true }),
  }
  const isGrid = env.preferences.get().libraryView === 'grid'
  if (anchor) {
    const before = drop && card && isFirstHalf(card.getBoundingClientRect(), drop, isGrid)
    return { ...base, anchorId: anchor.id, placement: before ? 'before' : 'after' }
  }
  if (searching || !isGrid || sortModeOf(project) !== 'manual') return base
  const slot = slotOf(pointed?.closest(`[${ATTRIBUTE.emptySlot}]`)?.getAttribute(ATTRIBUTE.emptySlot))
  return slot === null ? base : { ...base, slot }
}

function isFirstHalf(
  card: DOMRect,
  { clientX, clientY }: Pick<FileDrag, 'clientX' | 'clientY'>,
  isGrid: boolean,
) {
  return isGrid ? clientX < card.left + card.width / 2 : clientY < card.top + card.height / 2
}

function slotOf(mark: string | null | undefined): number | null {
  const slot = mark ? Number(mark) : null
  return isAllTrackSlot(slot) ? slot : null
}
