import type { Stop } from '#shared/scope'
import type { Player } from '../../player/player'

/** Walking over many cards with the keys asks for none of them. */
const ASK_AFTER_MS = 120
const KEPT = 256

/** Sample rates of stored files, asked once each. Whatever goes wrong, a card is only without its rate. */
export function createSampleRates({ env, desktop }: Player) {
  const known = new Map<string, number>()

  async function ask(mediaId: string, told: () => void): Promise<void> {
    const rate = await desktop!.ombrixDesktop.getAudioSampleRate(mediaId).catch(() => null)
    if (typeof rate !== 'number' || !Number.isFinite(rate) || rate <= 0) return
    known.set(mediaId, rate)
    const [oldest] = known.keys()
    if (known.size > KEPT) known.delete(oldest!)
    told()
  }

  return {
    /** In hertz. */
    get: (mediaId: string | undefined) => (mediaId ? known.get(mediaId) : undefined),
    /** Finds it out if it is still wanted in a moment. */
    want(mediaId: string | undefined, told: () => void): Stop {
      if (!mediaId || !desktop || known.has(mediaId)) return () => {}
      let wanted = true
      const stopTimer = env.timer(ASK_AFTER_MS, () => void ask(mediaId, () => wanted && told()))
      return () => {
        wanted = false
        stopTimer()
      }
    },
  }
}
