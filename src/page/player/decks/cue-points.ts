import type { PlayerCore } from '../core/core'
import { MANUAL_END } from '../core/cue-range'
import type { CuePointOps } from '../core/ops'

/** What a deck makes of a cue point that is moved while its card is open. */
export function createCuePoints({ store, memory, engine, clock, seeks, ops }: PlayerCore): CuePointOps {
  return {
    followInPoint(id, position) {
      const deck = engine.decks.get(id)
      if (deck && !deck.audio.paused && deck.audio.currentTime >= position) return
      if (deck) {
        deck.markerPlayback?.beforeSeek()
        deck.audio.currentTime = position
      }
      seeks.delete(id)
      memory.resumePositions.set(id, position)
      const paused = memory.pausedPlayback.get(id)
      if (paused) memory.pausedPlayback.set(id, { ...paused, position })
      if (store.get().playingId === id) ops.turnPrimary(id, position)
      else if (deck?.outputBus === 'monitor') clock.setTrack(id, position)
    },

    noteEndByHand(id, out) {
      const deck = engine.decks.get(id)
      if (deck && deck.audio.currentTime >= out - MANUAL_END) memory.manualEnds.set(id, deck.generation)
    },
  }
}
