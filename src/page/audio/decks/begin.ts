import type { Track } from '#shared/show/records'
import type { Deck } from './deck'
import { openEnvelope } from './gain'

const LOOK_MS = 2
/** More than a media element rounds its position. */
const MOVED_SECONDS = 0.002
/** Longest wait for a decoder that has reported its start. */
const LONGEST_WAIT_MS = 100

/**
 * Starts the decoder. It may report its start before it sounds: where the sound has to rise from silence, the rise
 * would be over before there is any. So this ends when the decoder really moves.
 */
export async function playDecoder(deck: Deck, track: Track): Promise<void> {
  const { audio, timer } = deck
  const from = audio.currentTime
  const inSilence = openEnvelope(deck, track)
  await audio.play()
  for (let waited = 0; inSilence && waited < LONGEST_WAIT_MS; waited += LOOK_MS) {
    if (Math.abs(audio.currentTime - from) > MOVED_SECONDS || audio.paused) return
    await new Promise<void>((resolve) => timer(LOOK_MS, resolve))
  }
}
