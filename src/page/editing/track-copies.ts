import { makeId } from '#shared/show/cards'
import { moveTrackToAllSlot } from '#shared/show/cells/all-music-cells'
import { isCell, nextGap, withCell } from '#shared/show/cells/cells'
import { normalizeProjectMarkerLinks, remapMarkerLinks } from '#shared/show/markers/marker-links'
import { UNCATEGORIZED } from '#shared/show/order/order'
import { remapStandbyTarget, snapshotTracks } from '#shared/show/places/copies'
import { insertCards } from '#shared/show/places/insert'
import { type CopyPlacement, placeTrackCopies } from '#shared/show/places/placement'
import type { Project, Track } from '#shared/show/records'
import { makeCategory } from '#shared/show/shows'
import { patched } from '#shared/values'
import { tracksById } from '../player/core/library-index'

/** Where copies go. A category that the show doesn't have gives way to the show's first one. */
export interface CopyTarget {
  readonly categoryId?: string | null | undefined
  /** Of the first copy, in its category; the others take the lowest free cells. */
  readonly slot?: number | undefined
  /** Of the first copy, in the all-music grid; the others follow it. */
  readonly allSlot?: number | undefined
  /** In place of cells: beside their sources, or behind a card. */
  readonly placement?: CopyPlacement | undefined
}

export interface CopySource {
  readonly tracks: readonly Track[]
  /** The show that the cards were copied from; it may have lost them since. */
  readonly projectId?: string | undefined
}

interface Snapshot {
  readonly track: Track
  /** The show that it comes from. */
  readonly from: string | undefined
}

/** Complete copies of the cards, each repaired as a member of the show that holds it. */
function snapshots(projects: readonly Project[], { tracks, projectId }: CopySource): Snapshot[] {
  const owners = projects.filter(({ id }) => projectId === undefined || id === projectId)
  const copied = new Map<string, Snapshot>()
  for (const owner of [...owners, undefined]) {
    const group = tracks.filter(({ id }) => !copied.has(id) && (!owner || tracksById(owner.tracks).has(id)))
    if (group.length === 0) continue
    const from = projectId ?? owner?.id
    for (const track of snapshotTracks(group, owner)) copied.set(track.id, { track, from })
  }
  return tracks.map(({ id }) => copied.get(id)!)
}

function addToFreeCells(
  project: Project,
  copies: readonly Track[],
  categoryId: string,
  { slot, allSlot }: CopyTarget,
): Project {
  const mates = project.tracks.filter((card) => card.categoryId === categoryId)
  const taken = new Set(mates.map((card) => card.slot))
  let lowest = 0
  const placed = copies.map((card, position) => {
    const wanted = position === 0 && isCell(slot) && !taken.has(slot)
    if (!wanted) lowest = nextGap(taken, lowest)
    const cell = wanted ? slot : lowest
    taken.add(cell)
    return withCell(card, 'slot', cell)
  })
  const tracks: readonly Track[] = [...project.tracks, ...placed]
  if (allSlot === undefined) return { ...project, tracks }
  const together = insertCards(
    project,
    placed.map((card) => withCell(card, 'allSlot', allSlot)),
  )
  if (together) return together
  // At the end of the grid, those without room go to its gaps.
  return {
    ...project,
    tracks: placed.reduce((cards, { id }, at) => moveTrackToAllSlot(cards, id, allSlot + at), tracks),
  }
}

/**
 * The show with copies of the cards. They share the media of their sources, and what ties a card to its old
 * place (play key, played mark, links and rooms of another show) stays behind.
 */
export function copyTracksInto(
  project: Project,
  projects: readonly Project[],
  source: CopySource,
  target: CopyTarget,
  now: number,
): Project {
  const known = project.categories.find(({ id }) => id === target.categoryId) ?? project.categories[0]
  const category = known ?? makeCategory(UNCATEGORIZED)
  const show = known ? project : { ...project, categories: [...project.categories, category] }

  const taken = snapshots(projects, source)
  const ids = new Map(taken.map(({ track }) => [track.id, makeId('track')]))
  const copies = taken.map(({ track, from }, position) => {
    const copy = patched<Track>(remapStandbyTarget(track, from, show), {
      id: ids.get(track.id)!,
      categoryId: category.id,
      slot: undefined,
      allSlot: undefined,
      importedAt: now + position,
      hasPlayed: undefined,
      quickPlayKey: undefined,
    })
    return remapMarkerLinks([copy], ids, { retainUnmappedTargets: from === show.id })[0]!
  })

  const { placement } = target
  const placed = placement
    ? placeTrackCopies(
        show,
        copies.map((track, at) => ({ sourceId: taken[at]!.track.id, track })),
        placement,
      )
    : addToFreeCells(show, copies, category.id, target)
  return normalizeProjectMarkerLinks(placed)
}
