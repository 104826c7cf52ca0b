import type { Track } from '#shared/show/records'
import { defaultName } from '../../text/i18n'
import type { PlayerCore } from '../core/core'
import type { LocatingOps } from '../core/ops'
import { FROM_HOST } from '../following/refusals'

/** Brings a card before the operator's eyes, wherever it lies. */
export function createLocating({ store, memory, library, guards, derived, ops }: PlayerCore): LocatingOps {
  function reveal(track: Track): void {
    // It may lie in another show.
    const project = library.projectOf(track.id)
    const { revealTrack, activeCategoryId: category } = store.get()
    const inView = { search: '', revealTrack: { id: track.id, request: (revealTrack?.request ?? 0) + 1 } }
    if (guards.commands()) {
      // Show, category and selection are the host's, but they can be looked through.
      const isShown =
        project === library.activeProject() && (category === null || category === track.categoryId)
      if (isShown) store.set(inView)
      else ops.notify(FROM_HOST)
      return
    }
    if (!project) return
    store.batch(() => {
      store.set({ ...inView, copyTarget: 'tracks' })
      ops.setActiveProjectId(project.id)
      ops.setActiveCategoryId(project.categories.find(({ id }) => id === track.categoryId)?.id ?? null)
      ops.setSelection(track.id)
      memory.selectionAnchorId = track.id
    })
  }

  return {
    locateTransportTrack() {
      const { track } = derived.transport()
      if (track) reveal(track)
    },

    locateFirstError() {
      const { projects, showLocked } = store.get()
      const active = library.activeProject()
      const broken = [...(active ? [active] : []), ...projects]
        .flatMap((project) => project.tracks)
        .find((track) => track.status === 'error')
      if (!broken) return
      const project = library.projectOf(broken.id)!
      if (showLocked && project !== active) {
        ops.notify(`异常音乐位于演出“${defaultName(project.name)}”，请关闭演出锁后查看`, 'error')
      } else {
        reveal(broken)
      }
    },
  }
}
