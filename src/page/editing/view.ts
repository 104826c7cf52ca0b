/*
 * Two of the editing operations, both carried out through the store and the shared `ops`: opening
 * a category, and playing a card from the library.
 */
import { isAudioTrack } from '#shared/show/records'
import type { PlayerCore } from '../player/core'
import type { EditingOps } from './ops'

const OTHER_SHOW_LOCKED = '演出锁已开启，解锁后才能选择其他演出的搜索结果'

/** Opening a category, and playing a card out of the library. */
export function createViewEdits({
  store,
  library,
  ops,
}: PlayerCore): Pick<EditingOps, 'chooseCategory' | 'handlePlayTrack'> {
  return {
    chooseCategory(id) {
      const { categoryActivationSerial } = store.get()
      store.batch(() => {
        // The search and the copy target belong to the view that is left, so they change with it;
        // a null id means that no single category is open.
        store.set({
          categoryActivationSerial: categoryActivationSerial + 1,
          search: '',
          copyTarget: id === null ? 'tracks' : 'category',
        })
        ops.setActiveCategoryId(id)
        ops.setSelection(null)
      })
    },

    handlePlayTrack(track) {
      const { showLocked, activeProjectId } = store.get()
      // A card that belongs to no show is refused here too, because undefined differs from the
      // active show's id.
      if (showLocked && library.projectOf(track.id)?.id !== activeProjectId) {
        return ops.notify(OTHER_SHOW_LOCKED)
      }
      ops.selectTrack(track)
      if (isAudioTrack(track)) void ops.playCue(track)
    },
  }
}
