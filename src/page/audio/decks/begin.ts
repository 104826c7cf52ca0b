import type { Track } from '#shared/show/records'
import { whenAudioTimePassed } from '../params'
import { type Deck, HAVE_FUTURE_DATA } from './deck'
import { openEnvelope } from './envelope'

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

async function withinLimit<Result>({ timer }: Deck, start: Promise<Result>): Promise<Result> {
  let stop = () => {}
  const tooLong = new Promise<never>((_, reject) => {
    stop = timer(START_LIMIT_MS, () => reject(new StartTimeout()))
  })
  return Promise.race([start, tooLong]).finally(() => stop())
}

/** Ends when the decoder can sound at once, or never will. */
async function dataReady({ audio }: Deck): Promise<void> {
  if (audio.readyState >= HAVE_FUTURE_DATA || audio.error) return
  const settled = new AbortController()
  await new Promise((resolve) => {
    for (const event of ['canplay', 'error', 'emptied']) {
      audio.addEventListener(event, resolve, { signal: settled.signal })
    }
  })
  settled.abort()
}

/** The audio thread has just worked: until it does so again, there is time to wake a decoder. */
function afterAudioWork({ envelope: { context }, timer }: Deck): Promise<void> {
  const next = context.currentTime + 1 / context.sampleRate
  return new Promise((resolve) => {
    whenAudioTimePassed(context, timer, next, { pollMs: LOOK_MS, standing: 'run' }, resolve)
  })
}

/** Answers whether the sound rises from silence. */
async function start(deck: Deck, track: Track): Promise<boolean> {
  // The rise is planned from here: it would run ahead of a decoder that still waits for its data.
  if (track.fadeIn > 0 || deck.midway) {
    const { generation } = deck
    await dataReady(deck)
    // In the middle of a wave, a decoder that wakes later than its rise would click.
    if (deck.midway) await afterAudioWork(deck)
    if (deck.generation !== generation) throw new DOMException('The start was withdrawn', 'AbortError')
  }
  const inSilence = openEnvelope(deck, track)
  await deck.audio.play()
  return inSilence
}

/**
 * Starts the decoder. It may report its start before it sounds: where the sound has to rise from silence, the rise
 * would be over before there is any. So this ends when the decoder really moves. Fails when the file can't be played.
 */
export async function playDecoder(deck: Deck, track: Track): Promise<void> {
  const from = deck.position
  const inSilence = await withinLimit(deck, start(deck, track))
  for (let waited = 0; inSilence && waited < LONGEST_WAIT_MS; waited += LOOK_MS) {
    if (Math.abs(deck.position - from) > MOVED_SECONDS || deck.audio.paused || deck.audio.error) break
    await new Promise<void>((resolve) => deck.timer(LOOK_MS, resolve))
  }
  const { error } = deck.audio
  if (error) throw new Error(error.message)
}

/** True once per start, when the deck really sounds. */
export function confirmPlaybackHistory(deck: Deck): boolean {
  const sounds =
    !deck.disposed &&
    !deck.pending &&
    !deck.stopRequest &&
    deck.playRequested &&
    !deck.audio.paused &&
    deck.audio.readyState >= HAVE_FUTURE_DATA
  if (!sounds || deck.playedGeneration === deck.generation) return false
  deck.playedGeneration = deck.generation
  return true
}
