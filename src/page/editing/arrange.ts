/*
 * Carries out what the operator does by dragging: it reorders shows and categories, moves or
 * copies cards within a view, to a free cell or onto the sidebar, and closes gaps. A null category
 * stands for the all-music view, where cards are placed by `allSlot` instead of the `slot` they
 * have in their category, so most card operations branch on it. Placing a card within the view
 * first asks `canPlaceCards`; a copy goes through `insertTrackCopies`, a move rewrites the cards
 * of the show.
 */
import { allGridTracks, moveTrackToAllSlot, reorderAllTracks } from '#shared/show/cells/all-music-cells'
import {
  compareCategorySlots,
  insertTrackInCategory,
  moveTrackToSlot,
} from '#shared/show/cells/category-cells'
import { nextGap, replaceCards, withCell } from '#shared/show/cells/cells'
import { reorderById } from '#shared/show/cells/list-order'
import { sortModeOf, UNCATEGORIZED } from '#shared/show/order/order'
import { type GroupTarget, moveTrackGroup } from '#shared/show/places/group-move'
import type { Project, Track } from '#shared/show/records'
import { normalizeProjectSequence } from '#shared/show/shows'
import { patched } from '#shared/values'
import { tracksById } from '../player/core/library-index'
import type { Player } from '../player/player'
import { defaultName } from '../text/i18n'
import type { EditingOps } from './ops'

type ArrangingOps = Pick<
  EditingOps,
  | 'reorderProjects'
  | 'reorderCategories'
  | 'reorderOrCopyTracks'
  | 'moveTrackToEmptySlot'
  | 'dropTracksToSidebar'
  | 'setTrackSortMode'
  | 'compactTrackSlots'
>

/** Moves the cards into a category of their show, each to the lowest cell that is free there. */
function moveToCategory(project: Project, ids: readonly string[], categoryId: string): Project {
  const moving = new Set(ids)
  // Cards that move don't hold their cells, even when they are in this category already; otherwise
  // they would be in their own way.
  const staying = project.tracks.filter((card) => card.categoryId === categoryId && !moving.has(card.id))
  const taken = new Set(staying.map((card) => card.slot))
  let cell = -1
  const cells = new Map(
    ids.map((id) => {
      // `taken` isn't added to, so starting behind the last cell is what keeps two cards from
      // sharing one. With 0 and 2 taken, three cards get 1, 3 and 4, in the order of `ids`.
      cell = nextGap(taken, cell + 1)
      return [id, cell]
    }),
  )
  const tracks = project.tracks.map((card) =>
    moving.has(card.id) ? patched<Track>(card, { categoryId, slot: cells.get(card.id) }) : card,
  )
  return normalizeProjectSequence({ ...project, tracks })
}

/** The order of shows, categories and cards, as the operator drags them. */
export function createArranging({ store, library, derived, ops }: Player): ArrangingOps {
  /** Cards have places only where the operator arranges them, and a search hides most of them. */
  const canPlaceCards = () => {
    const project = library.activeProject()
    return !store.get().search.trim() && !!project && sortModeOf(project) === 'manual'
  }

  /** The dragged cards in the order of the view; none when the view doesn't hold them all. */
  function readDraggedTracks(ids: readonly string[]): readonly Track[] {
    const dragged = new Set(ids)
    const found = derived.visible().filter((track) => dragged.has(track.id))
    // All or nothing: a card hidden from the view would otherwise be left out of the copy
    // unnoticed. An id given twice counts once.
    return found.length === dragged.size ? found : []
  }

  function moveOne(tracks: readonly Track[], id: string, target: GroupTarget): Track[] {
    const view = store.get().activeCategoryId
    const { slot, anchorId, placement } = target
    // Compared with undefined because cell 0 is a valid target. Without a cell, the target is a
    // place before or after the anchor card.
    if (slot !== undefined) {
      return view === null ? moveTrackToAllSlot(tracks, id, slot) : moveTrackToSlot(tracks, id, view, slot)
    }
    return view === null
      ? reorderAllTracks(tracks, id, anchorId, placement)
      : insertTrackInCategory(tracks, id, anchorId, view, placement)
  }

  function moveCards(ids: readonly string[], target: GroupTarget): void {
    const [first, ...others] = ids
    if (first === undefined) return
    // A single card only needs the list of cards; several are moved together as a group on the
    // whole show, so that they keep together.
    if (others.length === 0) ops.setTracks((tracks) => moveOne(tracks, first, target))
    else
      ops.updateActiveProject((project) => moveTrackGroup(project, store.get().activeCategoryId, ids, target))
  }

  return {
    reorderProjects(sourceId, targetId, placement) {
      store.set({ projects: reorderById(store.get().projects, sourceId, targetId, placement) })
    },

    reorderCategories(sourceId, targetId, placement) {
      ops.setCategories((categories) => reorderById(categories, sourceId, targetId, placement))
    },

    reorderOrCopyTracks(ids, targetId, placement, copy) {
      if (!canPlaceCards()) return
      const { activeProjectId } = store.get()
      if (!copy) return moveCards(ids, { anchorId: targetId, placement })
      // The copies go into the category of the card they are dropped on, which in the all-music
      // view can differ from their own. If that card is gone, nothing is copied.
      const target = library.activeProject()?.tracks.find((track) => track.id === targetId)
      if (target) {
        ops.insertTrackCopies({ tracks: readDraggedTracks(ids) }, activeProjectId, {
          categoryId: target.categoryId,
        })
      }
    },

    moveTrackToEmptySlot(ids, slot, copy) {
      if (!canPlaceCards()) return
      if (!copy) return moveCards(ids, { slot })
      const { activeProjectId, activeCategoryId } = store.get()
      const tracks = readDraggedTracks(ids)
      // The all-music view names no category, so there the first dragged card decides it and the
      // cell is an `allSlot`; in a category, the cell is a `slot`.
      ops.insertTrackCopies(
        { tracks },
        activeProjectId,
        activeCategoryId === null
          ? { categoryId: tracks[0]?.categoryId, allSlot: slot }
          : { categoryId: activeCategoryId, slot },
      )
    },

    dropTracksToSidebar(sourceProjectId, ids, targetProjectId, targetCategoryId, copy) {
      const source = library.project(sourceProjectId)
      const target = library.project(targetProjectId)
      if (!source || !target) return
      const cards = tracksById(source.tracks)
      // Follows the order of `ids`, drops repeated ones and skips cards that the source no longer
      // has.
      const tracks = [...new Set(ids)].flatMap((id) => cards.get(id) ?? [])
      if (tracks.length === 0) return
      // A drop on the show itself means its first category; undefined when it has none.
      const categoryId = targetCategoryId ?? target.categories[0]?.id
      // Between two shows a drag copies even without `copy`: the source show keeps its cards.
      if (copy || source !== target) {
        ops.insertTrackCopies({ tracks }, targetProjectId, { categoryId })
        return
      }
      // One card from elsewhere is enough to go on, and then those already in the category get new
      // cells too.
      if (categoryId === undefined || tracks.every((track) => track.categoryId === categoryId)) return
      const moved = moveToCategory(
        source,
        tracks.map((track) => track.id),
        categoryId,
      )
      store.batch(() => {
        ops.replaceProject(source, moved)
        ops.setSelection(null)
      })
      const name = target.categories.find(({ id }) => id === categoryId)?.name ?? UNCATEGORIZED
      ops.notify(`已移动 ${tracks.length} 首音乐到“${defaultName(name)}”`)
    },

    setTrackSortMode(sortMode) {
      ops.updateActiveProject((project) => patched(project, { sortMode }))
    },

    compactTrackSlots() {
      const view = store.get().activeCategoryId
      ops.setTracks((tracks) => {
        // Keeps the order of the grid but takes the `allSlot` off each card, so that no gap
        // remains; the cells in the categories stay as they are.
        if (view === null) return allGridTracks(tracks).map((card) => withCell(card, 'allSlot', undefined))
        // `filter` makes a new list, so the sort doesn't disturb the order of `tracks`. Cells 0, 4
        // and 9 become 0, 1 and 2.
        const cards = tracks.filter((card) => card.categoryId === view).sort(compareCategorySlots)
        return replaceCards(
          tracks,
          cards.map((card, cell) => withCell(card, 'slot', cell)),
        )
      })
      ops.notify(view === null ? '已整理全部音乐的空白位置' : '已整理当前分类的空白位置')
    },
  }
}
