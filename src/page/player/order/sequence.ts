import {
  categorySequence,
  sequenceContains,
  sequenceSelection,
  sequentialInCategory,
  setCategorySequence,
} from '#shared/show/order/sequences'
import type { Project, ShowView } from '#shared/show/records'
import type { OutputBus } from '../../audio/decks/deck'
import { BUSES, type PlayerCore, primaryOf } from '../core/core'
import type { SequenceOps } from '../core/ops'
import type { PlaybackList } from '../core/state'
import { sequenceOnBus } from '../starting/playback-lists'

/** A running card goes over to the sequence of the open view, unless it plays in one of its own. */
function belongsToView(project: Project, view: ShowView, id: string, list: PlaybackList): boolean {
  if (list.projectId !== project.id) return false
  if (list.sequenceCategoryId === view) return true
  const free = !sequentialInCategory(project, list.sequenceCategoryId)
  return free && (view === null || list.categoryId === view) && sequenceContains(project, id, view)
}

/** Switches sequential play of the open view: of the selected cards, or of all of them. */
export function createSequences({ store, memory, library, ops }: PlayerCore): SequenceOps {
  function followSwitch(bus: OutputBus, project: Project, view: ShowView): void {
    const here = memory.bus[bus]
    const id = primaryOf(store.get(), bus) ?? here.queue[0]
    const list = id === undefined ? undefined : memory.playbackLists.get(id)
    if (id !== undefined && list) {
      if (!belongsToView(project, view, id, list)) return
      memory.playbackLists.set(id, { ...list, sequenceCategoryId: view })
    }
    here.handledEnds.clear()
    here.queue = sequenceOnBus({ ops }, project, view, bus)
  }

  return {
    setSequentialPlay(on) {
      const project = library.activeProject()
      if (!project) return
      const { activeCategoryId: view, selection } = store.get()
      const next = setCategorySequence(project, view, on, sequenceSelection(project, view, selection.ids))
      store.batch(() => {
        ops.updateActiveProject(() => next)
        for (const bus of BUSES) followSwitch(bus, next, view)
      })
      const subset = categorySequence(next, view)?.trackIds
      if (!on) ops.notify('顺序播放已关闭')
      else if (subset) ops.notify(`部分顺序播放已开启：仅播放选中的 ${subset.length} 首音乐`)
      else ops.notify('顺序播放已开启：按当前列表顺序播放，浏览其他分类不会改变本次范围')
    },
  }
}
