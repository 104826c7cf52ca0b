import { isAudioTrack } from '#shared/show/records'
import type { PlayerCore } from '../core/core'
import type { OpeningOps } from '../core/ops'

/** Opening a category, and playing a card out of the library. */
export function createOpening({ store, moments, ops }: PlayerCore): OpeningOps {
  return {
    chooseCategory(id) {
      const { categoryActivationSerial } = store.get()
      store.batch(() => {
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
      ops.selectTrack(track)
      // Under the show lock, a card of another show can't be selected.
      if (store.get().selection.primaryId !== track.id) return
      if (isAudioTrack(track)) void ops.playCue(track)
      else moments.tell('textCard', track)
    },
  }
}
