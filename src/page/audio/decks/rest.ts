import { whenAudioTimePassed } from '../params'
import type { Deck } from './deck'

/** The graph converts the rate of a file piece by piece: as much of the old place may follow each jump. */
export const OLD_PLACE_SECONDS = 0.006
/** The decoder hears of its new speed on another thread. */
const NOTICE_MS = 2

/** Stops a sounding decoder for a new start, without the pause that the whole window would follow. */
export function restDecoder(deck: Deck): void {
  deck.exchange?.cancel()
  if (!deck.audio.paused) deck.audio.playbackRate = 0
}

/** Waits until the graph holds nothing of the old place any more; a decoder that was silent is ready at once. */
export async function decoderRested({ audio, envelope: { context }, timer }: Deck): Promise<void> {
  if (audio.playbackRate !== 0) return
  await new Promise<void>((resolve) => timer(NOTICE_MS, resolve))
  const empty = context.currentTime + OLD_PLACE_SECONDS
  await new Promise<void>((resolve) => {
    whenAudioTimePassed(context, timer, empty, { pollMs: NOTICE_MS, standing: 'run' }, resolve)
  })
}
