import { safePlaybackRate } from '#shared/audio/playback-rate'
import { CUE_END_TOLERANCE, cueEnd, cueStart, isEmptyRange } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import type { Decoder } from '../decoders/decoder'
import { endsWithFile, rangeEnd } from '../decoders/loop-file'
import type { Deck } from './deck'
import { aheadOfClock, heardNow } from './media-clock'

/** An out point this close to the end of the file cuts nothing off. */
const FILE_END_SECONDS = 0.01

/** What becomes of the sound at the end of a pass. */
export interface PassEnd {
  /** Until then, in real seconds; negative behind it. */
  readonly left: number
  /** In the first two cases the next pass follows, by itself or because the page turns the decoder back. */
  readonly sound: 'runs on' | 'turns back' | 'is cut off' | 'runs out'
}

/** Where a pass ends that this decoder plays, in seconds of the file. */
export function endOfPass({ range }: Decoder, track: Track): number {
  if (!range) return cueEnd(track)
  return endsWithFile(track) ? rangeEnd(range) : Math.min(rangeEnd(range), cueEnd(track))
}

/** How long a whole pass lasts, in real seconds. An in point that was moved waits for another decoder. */
export const passLength = (decoder: Decoder, track: Track): number =>
  (endOfPass(decoder, track) - (decoder.range?.start ?? cueStart(track))) /
  safePlaybackRate(track.playbackRate)

/**
 * How the pass that is heard will end. Whoever fades, turns or ends a card goes by this. Who counts from a moment gives it
 * along: the audio clock goes on in bursts, and one may come between two looks at it.
 */
export function passEnd(deck: Deck, track: Track, now?: number): PassEnd {
  const { decoder, pass, lastPass, exchange, envelope } = deck
  if (isEmptyRange(track) || pass > lastPass) return { left: 0, sound: 'is cut off' }
  // A turn that is certain ends the pass, wherever the card's points have been moved since.
  if (exchange?.certain) {
    return {
      left: exchange.turn - (now ?? heardNow(envelope.context)),
      sound: pass < lastPass ? 'runs on' : 'is cut off',
    }
  }
  const end = endOfPass(decoder, track)
  const left = (end - deck.position - aheadOfClock(track)) / safePlaybackRate(track.playbackRate)
  const isRepeated = decoder.range !== null && end > rangeEnd(decoder.range) - CUE_END_TOLERANCE
  if (isRepeated && pass < lastPass) return { left, sound: 'runs on' }
  if (track.loop) return { left, sound: 'turns back' }
  const runsOut = !decoder.range && end > track.duration - FILE_END_SECONDS
  return { left, sound: runsOut ? 'runs out' : 'is cut off' }
}
