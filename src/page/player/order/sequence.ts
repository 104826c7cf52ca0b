import {
  categorySequence,
  sequenceContains,
  sequenceSelection,
  sequentialInCategory,
  setCategorySequence,
} from '#shared/show/order/sequences'
import type { Project, ShowView } from '#shared/show/records'
import type { PlayerCore } from '../core/core'
import type { SequenceOps } from '../core/ops'
import type { PlaybackList } from '../core/state'

/** A running card goes over to the sequence of the open view, unless it plays in one of its own. */
function belongsToView(project: Project, view: ShowView, id: string, list: PlaybackList): boolean {
  if (list.projectId !== project.id) return false
  if (list.sequenceCategoryId === view) return true
  const free = !sequentialInCategory(project, list.sequenceCategoryId)
  return free && (view === null || list.categoryId === view) && sequenceContains(project, id, view)
}

/** Switches sequential play of the open view: of the selected cards, or of all of them. */
export function createSequences({ store, memory, library, ops }: PlayerCore): SequenceOps {
  return {
    setSequentialPlay(on) {
      const project = library.activeProject()
      if (!project) return
      const { activeCategoryId: view, selection } = store.get()
      const next = setCategorySequence(project, view, on, sequenceSelection(project, view, selection.ids))
      store.batch(() => {
        ops.updateActiveProject(() => next)
        for (const [id, list] of memory.playbackLists) {
          if (!belongsToView(next, view, id, list)) continue
          memory.playbackLists.set(id, { ...list, sequenceCategoryId: view, goesOn: true })
        }
      })
      const subset = categorySequence(next, view)?.trackIds
      if (!on) ops.notify('顺序播放已关闭')
      else if (subset) ops.notify(`部分顺序播放已开启：仅播放选中的 ${subset.length} 首音乐`)
      else ops.notify('顺序播放已开启：按当前列表顺序播放，浏览其他分类不会改变本次范围')
    },
  }
}
