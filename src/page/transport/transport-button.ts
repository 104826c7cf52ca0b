import type { Deck } from '../audio/decks/deck'

/**
 * Whether the transport's button offers to pause: from the moment a start is asked for, while its
 * decoder is still being prepared, until a pause or stop is.
 */
export function transportButtonPlaying(
  playing: boolean,
  deck: Pick<Deck, 'disposed' | 'playRequested' | 'stopRequest' | 'pending' | 'audio'> | null | undefined,
): boolean {
  if (playing) return true
  if (!deck || deck.disposed || !deck.playRequested || deck.stopRequest) return false
  return deck.pending || (!deck.audio.paused && !deck.audio.ended)
}
