import type { Track } from '#shared/show/records'
import { type LoopFiles, sameRange } from '../decoders/loop-file'
import type { Deck } from './deck'
import { dropNext, prepareNext, replaceDecoder } from './exchange'

/** Points that are dragged ask for another range with each move of the hand: only one that rests is opened. */
const REST_MS = 150

/**
 * Gives a deck the form that its card wants: in silence at once, else at the next occasion. `heard` is the card as it
 * sounds at the time.
 */
export function keepForm(files: LoopFiles, deck: Deck, heard: () => Track, isAtRest = false): void {
  if (deck.disposed || deck.pending || deck.exchange) return
  const track = heard()
  files.prepare(track)
  const { paused, playbackRate } = deck.audio
  const rests = playbackRate === 0
  const sounds = !paused && !rests
  const range = files.betterForm(deck.decoder.range, track, sounds)
  if (range === undefined) {
    forgetWish(deck)
    dropNext(deck)
  } else if (!isAtRest && !hasRested(deck, range, () => keepForm(files, deck, heard))) {
    // It is asked for again.
  } else if (sounds) {
    prepareNext(deck, track, range)
  } else {
    forgetWish(deck)
    replaceDecoder(deck, deck.open(track, range, deck.position))
    // The last one's sound may still be on its way.
    if (rests) deck.audio.playbackRate = 0
  }
}

function hasRested(deck: Deck, range: Deck['decoder']['range'], again: () => void): boolean {
  const { formWish } = deck
  if (formWish && sameRange(formWish.range, range)) return formWish.rested
  forgetWish(deck)
  dropNext(deck)
  const wish = {
    range,
    rested: false,
    stop: deck.timer(REST_MS, () => {
      wish.rested = true
      again()
    }),
  }
  deck.formWish = wish
  return false
}

export function forgetWish(deck: Deck): void {
  deck.formWish?.stop()
  deck.formWish = undefined
}
