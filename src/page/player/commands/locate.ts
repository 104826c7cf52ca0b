import type { Track } from '#shared/show/records'
import { defaultName } from '../../text/i18n'
import type { PlayerCore } from '../core/core'
import type { LocatingOps } from '../core/ops'
import { FROM_HOST } from '../following/refusals'

/** Brings a card before the operator's eyes, wherever it lies. */
export function createLocating({ store, memory, library, guards, derived, ops }: PlayerCore): LocatingOps {
  function reveal(track: Track): void {
    // It may lie in another show.
    const project = guards.commands() ? undefined : library.projectOf(track.id)
    if (!project) {
      if (guards.commands()) ops.notify(FROM_HOST)
      return
    }
    store.batch(() => {
      store.set({
        search: '',
        copyTarget: 'tracks',
        revealTrack: { id: track.id, request: (store.get().revealTrack?.request ?? 0) + 1 },
      })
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
