import type { Track } from '#shared/show/records'
import type { Deck } from './deck'
import { dropNext, prepareNext, replaceDecoder } from './exchange'
import type { LoopFiles } from './loop-file'

/** Gives a deck the form that its card wants, as heard: at once in silence, else at the next occasion. */
export function keepForm(files: LoopFiles, deck: Deck, track: Track): void {
  if (deck.disposed || deck.pending || deck.exchange) return
  files.prepare(track)
  const sounds = !deck.audio.paused
  const form = files.betterForm(deck.decoder.range, track, sounds)
  if (form === undefined) dropNext(deck)
  else if (sounds) prepareNext(deck, track, form)
  else replaceDecoder(deck, deck.open(track, form, deck.position))
}
