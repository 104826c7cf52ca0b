import { HELD_SECONDS } from '../decoders/decoder'
import { attempt } from '../graph'
import { whenAudioTimePassed } from '../params'
import { type Deck, nextGeneration } from './deck'
import { silenceDeck } from './envelope'
import { dropNext } from './exchange'
import { audioDeckInUse } from './questions'

const LOOK_MS = 4

/**
 * Releases decoder and download of a deck for good, and its stages as soon as its last sound has faded there; the
 * caller takes it out of the deck map.
 */
export function disposeDeck(deck: Deck): void {
  attempt(() => deck.markerPlayback?.dispose())
  deck.markerPlayback = undefined
  deck.exchange?.cancel()
  dropNext(deck)
  deck.formWish?.stop()
  attempt(deck.stopListening)
  deck.generation = nextGeneration()
  deck.pending = false
  deck.playRequested = false
  deck.stopRequest = undefined
  deck.disposed = true
  deck.endTimer?.()
  deck.endTimer = null

  const { decoder } = deck
  attempt(() => silenceDeck(deck))
  decoder.release()
  const { context } = deck.envelope
  const silent = context.currentTime + HELD_SECONDS
  whenAudioTimePassed(context, deck.timer, silent, { pollMs: LOOK_MS, standing: 'run' }, () => {
    decoder.disconnect()
    deck.channelRouter?.dispose()
    deck.channelRouter = undefined
    attempt(() => deck.envelope.disconnect())
  })
}

/** Keeps the most recently used idle decks for quick restarts, and disposes of the others. */
export function trimIdleDecks(
  decks: Map<string, Deck>,
  positions: Map<string, number>,
  keepId: string | null,
  limit = 2,
): void {
  const idle = [...decks].filter(([, deck]) => !audioDeckInUse(deck))
  let excess = idle.length - limit
  for (const [id, deck] of idle) {
    if (excess <= 0) return
    if (id === keepId) continue
    positions.set(id, deck.position || 0)
    decks.delete(id)
    disposeDeck(deck)
    excess -= 1
  }
}
