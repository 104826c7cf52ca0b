import type { Deck } from './deck'

/** The deck is heard, also while it fades or waits for data. */
export function sounds({ disposed, pending, exchange, audio }: Deck): boolean {
  // At a turn, the next decoder goes on where this one's file has ended.
  return !disposed && !pending && (exchange?.certain === true || (!audio.paused && !audio.ended))
}

/** It sounds or is meant to. */
export function isBusy(deck: Deck): boolean {
  return !deck.disposed && (deck.pending || deck.playRequested || sounds(deck))
}

/** Something still needs its file, such as a stop that is fading. */
export function audioDeckInUse(deck: Deck): boolean {
  const stops = deck.isFadingOut || deck.stopRequest !== undefined
  return !deck.disposed && (stops || isBusy(deck) || !deck.audio.paused)
}
