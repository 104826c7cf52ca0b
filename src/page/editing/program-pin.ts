import { observable } from '#shared/observable'
import { isProgramTrack } from '#shared/show/records'
import { tracksById } from '../player/core/library-index'
import type { Player } from '../player/player'

/**
 * The programme sheet that was selected when the show lock came on. It stays in the inspector, to be read while
 * other cards are selected and played, until the lock goes off or another show is opened.
 */
export function createProgramPin({ store, library }: Player) {
  const pinned = observable<string | null>(null)

  const isProgram = (id: string | null) => {
    const card = id ? tracksById(library.activeProject()?.tracks ?? []).get(id) : undefined
    return card !== undefined && isProgramTrack(card)
  }
  const pin = (id: string | null) => pinned.set(isProgram(id) ? id : null)

  let openShow = store.get().activeProjectId
  store.watch(
    ({ showLocked }) => showLocked,
    (locked) => {
      const { activeProjectId, selection } = store.get()
      pin(locked && activeProjectId === openShow ? selection.primaryId : null)
    },
  )
  store.watch(
    ({ activeProjectId }) => activeProjectId,
    (id) => {
      openShow = id
      pinned.set(null)
    },
  )
  store.watch(
    ({ projects }) => projects,
    () => pin(pinned.get()),
  )
  return pinned
}
