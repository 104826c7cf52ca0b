/*
 * Changes what cards hold themselves: it patches their fields, marks audio cards after which the
 * show stops, and sets their in and out points. The marks are a list of ids in the store, while
 * the rest is written to the cards.
 */
import { clampCuePoint } from '#shared/show/markers/markers'
import { isAudioTrack } from '#shared/show/records'
import type { Player } from '../player/player'
import type { EditingOps } from './ops'

type CardEdits = Pick<EditingOps, 'updateTracksById' | 'changeStopAfterPlaying' | 'updateStageCueRange'>

/** What the cards themselves hold: colours and texts, their points, and whether the show stops after them. */
export function createCardEdits({ store, library, ops }: Player): CardEdits {
  return {
    updateTracksById: (ids, patch) => ops.patchTracks(ids, () => patch),

    changeStopAfterPlaying(ids, on) {
      const { stopAfterPlayingIds: marked } = store.get()
      // Only audio cards whose mark really differs from `on`. The set also keeps an id given twice
      // from being marked twice.
      const changed = new Set(
        ids.filter((id) => {
          const track = library.track(id)
          return track && isAudioTrack(track) && marked.includes(id) !== on
        }),
      )
      if (changed.size === 0) return
      store.set({
        stopAfterPlayingIds: on ? [...marked, ...changed] : marked.filter((id) => !changed.has(id)),
      })
    },

    updateStageCueRange(id, side, seconds) {
      const track = library.track(id)
      // Written as a negation so that a missing or NaN duration is turned away too.
      if (!track || !(track.duration > 0)) return
      // From here on only the clamped point is used, so the card and what follows its points
      // agree.
      const point = clampCuePoint(track, side, seconds)
      store.batch(() => {
        if (side === 'out') {
          ops.noteEndByHand(id, point)
          ops.patchTrack(id, { cueOut: point })
        } else {
          ops.patchTrack(id, { cueIn: point })
          ops.followInPoint(id, point)
        }
      })
    },
  }
}
