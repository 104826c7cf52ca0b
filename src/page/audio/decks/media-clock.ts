import { safePlaybackRate } from '#shared/audio/playback-rate'
import type { Track } from '#shared/show/records'
import { HELD_SECONDS } from '../decoders/decoder'
import { audioNow } from '../params'
import type { Deck } from './deck'

// The browser tells where it is in a file, and not quite when that is heard.

/** When the sound that the decoder gives now reaches the envelope, as far as its position tells. */
export const heardNow = (context: BaseAudioContext) => audioNow(context) + HELD_SECONDS

/** With its pitch kept at another speed, a sound is so far ahead of the place that is told, in seconds of its file. */
const STRETCHED_SECONDS = 0.025

export const aheadAtStart = ({ playbackRate, preservePitch }: Track): number =>
  preservePitch !== false && safePlaybackRate(playbackRate) !== 1 ? STRETCHED_SECONDS : 0

/** A faster sound soon falls back. */
export const aheadOfClock = (track: Track): number =>
  safePlaybackRate(track.playbackRate) < 1 ? aheadAtStart(track) : 0

/** A clock that lags further has been held up together with its sound. */
const LAG_SECONDS = 0.1
/** With each look, what was known counts a little less. */
const FORGET_SECONDS = 0.003

/** The clock lags now and then, and never leads: of all ends of a pass that it has told, the earliest is right. */
export function steadyEnd(deck: Deck, told: number, length: number): number {
  const { pass, knownEnd } = deck
  const known = knownEnd ? knownEnd.at + (pass - knownEnd.pass) * length + FORGET_SECONDS : told
  const at = told > known && told < known + LAG_SECONDS ? known : told
  deck.knownEnd = { pass, at }
  return at
}
