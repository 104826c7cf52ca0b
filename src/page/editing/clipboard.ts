/*
 * Copies cards or a whole category, either by way of the store's clipboard or directly as
 * duplicates. Copying stores a snapshot together with its show, so that a later paste can go into
 * another category or show. Cards to be pasted or duplicated pass through `insertTrackCopies` with
 * a placement, while categories go through `insertCategoryCopy`. Copy and duplicate first ask
 * `categoryMeant` whether the category or the selected cards are wanted; paste goes by the
 * clipboard's kind instead.
 */
import { sortModeOf } from '#shared/show/order/order'
import { type CopiedCategory, pasteCategory, snapshotTracks } from '#shared/show/places/copies'
import { mediaOf } from '../media/card-media'
import type { Player } from '../player/player'
import { defaultName } from '../text/i18n'
import type { EditingOps } from './ops'
import { copyTracksInto } from './track-copies'

type CopyingOps = Pick<
  EditingOps,
  'insertTrackCopies' | 'copySelectedTracks' | 'pasteCopiedTracks' | 'duplicateSelectedTracks'
>

/**
 * Copy and duplicate stop with this while `importBusy` is set. Paste doesn't look at that flag.
 */
const WAIT_FOR_IMPORT = '请等待导入完成后再复制'

/** Copying, pasting and duplicating cards and whole categories. */
export function createCopying({ env, store, library, guards, pins, derived, ops }: Player): CopyingOps {
  // Copied cards can be pasted when their sources are gone.
  pins.add(() => mediaOf(store.get().clipboard?.tracks ?? []))

  /** What copy and duplicate take: the open category, or nothing for the selected cards. */
  const categoryMeant = () => {
    const { copyTarget, activeCategoryId } = store.get()
    return copyTarget === 'category' ? activeCategoryId : null
  }

  function copyCategory(categoryId: string): CopiedCategory | null {
    const project = library.activeProject()
    const category = project?.categories.find(({ id }) => id === categoryId)
    if (!project || !category) return null
    const tracks = project.tracks.filter((track) => track.categoryId === categoryId)
    return {
      kind: 'category',
      sourceProjectId: project.id,
      category: { ...category },
      tracks: snapshotTracks(tracks, project),
    }
  }

  function insertCategoryCopy(copied: CopiedCategory): void {
    // Read at the time of pasting, so the category goes into the show that is open now, not the
    // one it was copied from.
    const project = library.activeProject()
    if (guards.edits() || !project) return
    const next = pasteCategory(project, copied, undefined, env.wallClock())
    // Relies on `pasteCategory` putting the new category last. If it were inserted elsewhere, the
    // wrong one would be opened and named in the notice.
    const category = next.categories.at(-1)!
    // The show is updated first, so the id chosen next belongs to a category that it already
    // holds.
    store.batch(() => {
      ops.updateActiveProject(() => next)
      ops.chooseCategory(category.id)
    })
    ops.notify(`已粘贴分类“${defaultName(category.name)}”，音频素材不会重复占用空间`)
  }

  /** The selected card after which copies are pasted: only one that the view shows. */
  function pasteAnchor() {
    const { selection, activeProjectId, activeCategoryId } = store.get()
    const track = library.track(selection.primaryId)
    // The primary id alone isn't enough: it has to be among the selected ids too.
    if (!track || !selection.ids.includes(track.id)) return undefined
    if (library.projectOf(track.id)?.id !== activeProjectId) return undefined
    return activeCategoryId === null || track.categoryId === activeCategoryId ? track : undefined
  }

  const viewScope = () => (store.get().activeCategoryId === null ? 'all' : 'category')

  return {
    insertTrackCopies(source, projectId, target) {
      const project = library.project(projectId)
      if (!project || source.tracks.length === 0) return
      ops.replaceProject(
        project,
        copyTracksInto(project, store.get().projects, source, target, env.wallClock()),
      )
      // `project` is still the record read before the replacement, so this asks how the show was
      // sorted before the copies came in.
      ops.notify(
        target.placement && sortModeOf(project) !== 'manual'
          ? '已按当前位置添加，排列已切换为手动'
          : `已复制 ${source.tracks.length} 首音乐，音频素材不会重复占用空间`,
      )
    },

    copySelectedTracks() {
      if (store.get().importBusy) return ops.notify(WAIT_FOR_IMPORT)
      const categoryId = categoryMeant()
      if (categoryId !== null) {
        const copied = copyCategory(categoryId)
        if (!copied) return
        store.set({ clipboard: copied })
        ops.notify(`已复制分类“${defaultName(copied.category.name)}”及其中的音乐，可切换演出后粘贴`)
        return
      }
      const order = new Map(derived.visible().map((track, at) => [track.id, at]))
      // Selected cards that the view doesn't show go behind all that it does. With a, b, c in view
      // and c, x, a selected, the places are 2, 3 and 0, which gives a, c, x. Several hidden cards
      // share one place and keep their order of selection, as the sort is stable.
      const placeOf = (id: string) => order.get(id) ?? order.size
      const tracks = [...derived.readSelection().tracks].sort((a, b) => placeOf(a.id) - placeOf(b.id))
      // Returns before the clipboard is set, so an earlier copy can still be pasted.
      if (tracks.length === 0) return ops.notify('请先选择需要复制的音乐')
      const source = library.projectOf(tracks[0]!.id)
      store.set({
        clipboard: {
          kind: 'tracks',
          sourceProjectId: source?.id,
          tracks: snapshotTracks(tracks, source),
        },
      })
      ops.notify(`已复制 ${tracks.length} 首音乐，可切换分类或演出后粘贴`)
    },

    pasteCopiedTracks() {
      const { clipboard, activeProjectId, activeCategoryId } = store.get()
      if (!clipboard) return ops.notify('复制列表为空，请先复制音乐')
      if (clipboard.kind === 'category') return insertCategoryCopy(clipboard)
      const anchor = pasteAnchor()
      // An open category takes the copies. In the all-music view they go to the anchor's category,
      // and without an anchor the category is left undefined for `copyTracksInto`.
      ops.insertTrackCopies(
        { tracks: clipboard.tracks, projectId: clipboard.sourceProjectId },
        activeProjectId,
        {
          categoryId: activeCategoryId ?? anchor?.categoryId,
          placement: { kind: 'paste', scope: viewScope(), anchorId: anchor?.id },
        },
      )
    },

    duplicateSelectedTracks() {
      if (store.get().importBusy) return ops.notify(WAIT_FOR_IMPORT)
      const categoryId = categoryMeant()
      if (categoryId !== null) {
        const copied = copyCategory(categoryId)
        if (copied) insertCategoryCopy(copied)
        return
      }
      // The cards are taken as they are, without a snapshot, and the clipboard keeps what was
      // copied before.
      const { tracks } = derived.readSelection()
      if (tracks.length === 0) return ops.notify('请先选择需要创建副本的音乐')
      const { activeProjectId, activeCategoryId } = store.get()
      // In the all-music view every duplicate goes to the category of the first selected card,
      // even if the others come from different ones.
      ops.insertTrackCopies({ tracks, projectId: activeProjectId }, activeProjectId, {
        categoryId: activeCategoryId ?? tracks[0]!.categoryId,
        placement: { kind: 'duplicate', scope: viewScope() },
      })
    },
  }
}
