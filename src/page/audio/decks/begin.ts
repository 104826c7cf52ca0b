import type { Track } from '#shared/show/records'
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

/** Opens the deck's envelope right before its decoder starts; answers whether the sound fades in. */
type OpenEnvelope = (deck: Deck, track: Track) => boolean

/** Answers whether the sound fades in. */
async function start(deck: Deck, card: (deck: Deck) => Track, open: OpenEnvelope): Promise<boolean> {
  // The fade is planned from here: it would run ahead of a decoder that still waits for its data. And one that begins
  // inside its file may let the start of the file be heard, when it is to play before it has jumped.
  if (card(deck).fadeIn > 0 || deck.audio.currentTime > 0) {
    const { generation } = deck
    await dataReady(deck)
    if (deck.generation !== generation) throw new DOMException('The start was withdrawn', 'AbortError')
  }
  deck.decoder.setRise(deck.midway)
  const fades = open(deck, card(deck))
  await deck.audio.play()
  return fades
}

/**
 * Starts the decoder. It may report its start before it sounds: a fade-in would run ahead of it. So this ends when the
 * decoder really moves. Fails when the file can't be played. The card is asked for after the wait for its data: it may
 * have been edited meanwhile.
 */
export async function playDecoder(
  deck: Deck,
  card: (deck: Deck) => Track,
  open: OpenEnvelope = openEnvelope,
): Promise<void> {
  const from = deck.position
  const fades = await withinLimit(deck, start(deck, card, open))
  for (let waited = 0; fades && waited < LONGEST_WAIT_MS; waited += LOOK_MS) {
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
