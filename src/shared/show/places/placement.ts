import { patched } from '../../values'
import { allGridTracks } from '../cells/all-music-cells'
import { normalizeTrackSlots } from '../cells/category-cells'
import { CELL_FIELDS, isCell, withCell } from '../cells/cells'
import type { Placement } from '../cells/list-order'
import { categoryItems, sortModeOf } from '../order/order'
import type { Project, Track } from '../records'
import { insertCards, insertCueNote, wantingCell } from './insert'

/** Where new cards land; without an anchor and a cell, at the end of the category. */
export interface PlacementTarget {
  readonly projectId: string
  readonly categoryId: string
  /** The grid that `anchorId` and `slot` speak of. */
  readonly scope: 'category' | 'all'
  readonly anchorId?: string | undefined
  readonly placement?: Placement | undefined
  readonly slot?: number | undefined
}

export interface CopyPlacement {
  readonly kind: 'duplicate' | 'paste'
  /** The view in which the command was given. */
  readonly scope: 'category' | 'all'
  /** Paste only: the card after which the copies go. */
  readonly anchorId?: string | undefined
}

/** A prepared copy with its new identifier, and the card it was made from. */
export interface TrackCopy {
  readonly sourceId: string
  readonly track: Track
}

/** Turns a sorted show into one sorted by hand that looks the same. */
export function fixedAsItLooks(project: Project): Project {
  if (sortModeOf(project) === 'manual') return project
  const sizes = new Map<string, number>()
  const tracks = categoryItems(project, null).map((track, position) => {
    const slot = sizes.get(track.categoryId) ?? 0
    sizes.set(track.categoryId, slot + 1)
    return patched<Track>(track, { slot: track.categoryId === '' ? undefined : slot, allSlot: position })
  })
  return { ...project, sortMode: 'manual', tracks }
}

/** Each card's cell in the grid of its view, or its position there where it has none. */
function cellsOf(project: Project, scope: PlacementTarget['scope']): ReadonlyMap<string, number> {
  const categories = new Set(project.tracks.map(({ categoryId }) => categoryId))
  const views =
    scope === 'all'
      ? [allGridTracks(project.tracks)]
      : [...categories].map((categoryId) => categoryItems(project, categoryId))
  return new Map(
    views.flatMap((cards) =>
      cards.map((card, position) => [card.id, card[CELL_FIELDS[scope]] ?? position] as const),
    ),
  )
}

function startCell(project: Project, { anchorId, placement, scope, slot }: PlacementTarget) {
  const cell = anchorId === undefined ? undefined : cellsOf(project, scope).get(anchorId)
  return cell === undefined ? slot : cell + (placement === 'after' ? 1 : 0)
}

/** Null when the cards reach the end of a grid: then each has to find room by itself. */
function insertTogether(project: Project, cards: readonly Track[]): Project | null {
  const placed = insertCards(project, cards)
  return placed?.tracks.every(({ slot = 0 }) => isCell(slot)) ? placed : null
}

/** Gives up the all-music cells, so that a card without room goes to the end of its category. */
function appendWithoutGrid(project: Project, track: Track): Project {
  const tracks = allGridTracks(project.tracks).map((card) => withCell(card, 'allSlot', undefined))
  return insertCueNote({ ...project, tracks }, track, null)
}

/** Several moves can lead a card back to its old cells: then it is its old record again. */
function withOldRecords(before: Project, after: Project): Project {
  const records = new Map(before.tracks.map((card) => [card.id, card]))
  const tracks = after.tracks.map((card) => {
    const old = records.get(card.id)
    return old && old.slot === card.slot && old.allSlot === card.allSlot ? old : card
  })
  return { ...after, tracks }
}

/**
 * Places new cards on consecutive cells from the place that the operator named, or at the end. An exact place
 * in a sorted show first turns it to "manual", as it looks; the caller says so.
 */
export function insertImportedTracks(
  project: Project,
  incoming: readonly Track[],
  target: PlacementTarget,
): Project {
  if (target.projectId !== project.id || incoming.length === 0) return project
  return withOldRecords(project, insertTracks(project, incoming, target))
}

function insertTracks(project: Project, incoming: readonly Track[], target: PlacementTarget): Project {
  const { categoryId, scope } = target
  const isPositioned = target.anchorId !== undefined || target.slot !== undefined
  const arranged = isPositioned ? fixedAsItLooks(project) : project
  const start = startCell(arranged, target)
  const cards = incoming.map((track) => wantingCell({ ...track, categoryId }, scope, start))
  const placed = insertTogether(arranged, cards)
  if (placed) return placed
  return cards.reduce((show, card, index) => {
    const placement = start === undefined ? undefined : { scope, slot: start + index }
    const next = insertCueNote(show, card, null, placement)
    return next.tracks.some(({ id }) => id === card.id) ? next : appendWithoutGrid(show, card)
  }, arranged)
}

/** The first cell behind the last card of the view; gaps inside stay open. */
export function tailSlot(project: Project, categoryId: string, scope: 'category' | 'all'): number {
  const cards =
    scope === 'all' ? project.tracks : project.tracks.filter((card) => card.categoryId === categoryId)
  if (sortModeOf(project) !== 'manual') return cards.length
  const field = CELL_FIELDS[scope]
  return cards.reduce((tail, card, position) => Math.max(tail, (card[field] ?? position) + 1), 0)
}

/** Places copies next to their sources (duplicate), or together behind a card or at the end (paste). */
export function placeTrackCopies(
  project: Project,
  copies: readonly TrackCopy[],
  placement: CopyPlacement,
): Project {
  if (copies.length === 0) return project
  const show: Project = { ...project, tracks: normalizeTrackSlots(project.tracks) }
  const place = placement.kind === 'duplicate' ? duplicateTracks : pasteTracks
  return withOldRecords(project, place(show, copies, placement))
}

function duplicateTracks(project: Project, copies: readonly TrackCopy[], { scope }: CopyPlacement): Project {
  const sources = new Map(project.tracks.map((card) => [card.id, card]))
  const pairs = copies.flatMap(({ sourceId, track }) => {
    const source = sources.get(sourceId)
    return source ? [{ source, track }] : []
  })
  if (pairs.length === 0) return project
  const arranged = fixedAsItLooks(project)
  const cells = cellsOf(arranged, scope)
  const cards = pairs.map(({ source: { id, categoryId }, track }) =>
    wantingCell({ ...track, categoryId }, scope, cells.get(id)! + 1),
  )
  return (
    insertTogether(arranged, cards) ??
    pairs.reduce(
      (show, { source, track }) => insertTracks(show, [track], behind(show, source, scope)),
      project,
    )
  )
}

function pasteTracks(
  project: Project,
  copies: readonly TrackCopy[],
  { scope, anchorId }: CopyPlacement,
): Project {
  const { categoryId } = copies[0]!.track
  const anchor = project.tracks.find(({ id }) => id === anchorId)
  const target =
    anchor && (scope === 'all' || anchor.categoryId === categoryId)
      ? behind(project, anchor, scope)
      : { projectId: project.id, categoryId, scope, slot: tailSlot(project, categoryId, scope) }
  return insertTracks(
    project,
    copies.map(({ track }) => track),
    target,
  )
}

const behind = (project: Project, anchor: Track, scope: PlacementTarget['scope']): PlacementTarget => ({
  projectId: project.id,
  categoryId: anchor.categoryId,
  scope,
  anchorId: anchor.id,
  placement: 'after',
})
