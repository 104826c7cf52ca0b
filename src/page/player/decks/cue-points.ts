import { sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { CuePointOps } from '../core/ops'
import { commitPosition, MANUAL_END, seekSounding } from './moved-positions'

/** What a deck makes of a cue point that is moved while its card is open. */
export function createCuePoints(core: PlayerCore): CuePointOps {
  const { memory, library, engine, seeks, ops } = core
  return {
    followInPoint(id, position) {
      const track = library.track(id)
      const deck = engine.decks.get(id)
      // Whoever is on his way out goes on to his end.
      if (!track || deck?.stopRequest || deck?.isFadingOut) return
      if (deck && sounds(deck)) {
        // A seek that hasn't left yet goes to the newest in point by itself.
        const leaves = deck.seekTransition?.phase === 'fading-out'
        if (deck.position < position && !leaves) seekSounding(core, track, deck, position, 'operator')
        return
      }
      if (deck) {
        deck.markerPlayback?.beforeSeek()
        deck.moveTo(position)
      }
      seeks.delete(id)
      commitPosition(core, track, ops.deckOutputBus(id), position, 'operator')
    },

    noteEndByHand(id, out) {
      const deck = engine.decks.get(id)
      if (deck && deck.position >= out - MANUAL_END) memory.manualEnds.set(id, deck.generation)
    },
  }
}
