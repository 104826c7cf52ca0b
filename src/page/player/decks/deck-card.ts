import { isEmptyRange } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import type { Deck } from '../../audio/decks/deck'
import { trackForDeck } from '../../audio/decks/gain'
import { type PlayerCore, primaryOf } from '../core/core'

/** A deck with its card, which is read afresh at each use: it may have been edited, or started anew. */
export interface DeckCard {
  readonly id: string
  readonly deck: Deck
  isCurrent(): boolean
  latest(): Track
  /** The card as this deck sounds. */
  heard(): Track
  /** Its bus is led by it. */
  isPrimary(): boolean
}

export function deckCard({ store, library, engine, ops }: PlayerCore, id: string, deck: Deck): DeckCard {
  const latest = () => library.track(id) ?? deck.assetTrack
  return {
    id,
    deck,
    isCurrent: () => !deck.disposed && engine.decks.get(id) === deck,
    latest,
    heard: () => trackForDeck(deck, ops.scheduledTrack(latest())),
    isPrimary: () => primaryOf(store.get(), deck.outputBus) === id,
  }
}

export const loops = (track: Track) => track.loop && !isEmptyRange(track)
