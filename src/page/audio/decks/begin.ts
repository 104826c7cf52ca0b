import type { Track } from '#shared/show/records'
import type { Deck } from './deck'
import { openEnvelope } from './gain'

const LOOK_MS = 2
/** More than a media element rounds its position. */
const MOVED_SECONDS = 0.002
/** Longest wait for a decoder that has reported its start. */
const LONGEST_WAIT_MS = 100
/** A disk that doesn't answer for so long is given up. */
const START_LIMIT_MS = 8000

/** The media didn't start in time. */
export class StartTimeout extends Error {
  override readonly message = '素材 8 秒内没有响应'
}

async function playWithinLimit({ audio, timer }: Deck): Promise<void> {
  let stop = () => {}
  const tooLong = new Promise<never>((_, reject) => {
    stop = timer(START_LIMIT_MS, () => reject(new StartTimeout()))
  })
  await Promise.race([audio.play(), tooLong]).finally(() => stop())
}

/**
 * Starts the decoder. It may report its start before it sounds: where the sound has to rise from silence, the rise
 * would be over before there is any. So this ends when the decoder really moves. Fails when the file can't be played.
 */
export async function playDecoder(deck: Deck, track: Track): Promise<void> {
  const { audio, timer } = deck
  const from = audio.currentTime
  const inSilence = openEnvelope(deck, track)
  await playWithinLimit(deck)
  for (let waited = 0; inSilence && waited < LONGEST_WAIT_MS; waited += LOOK_MS) {
    if (Math.abs(audio.currentTime - from) > MOVED_SECONDS || audio.paused || audio.error) break
    await new Promise<void>((resolve) => timer(LOOK_MS, resolve))
  }
  if (audio.error) throw new Error(audio.error.message)
}
