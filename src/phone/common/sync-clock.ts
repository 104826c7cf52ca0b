import { allFinite } from '#shared/values'

const KEPT_SAMPLES = 24
const BEST_SAMPLES = 3
const LONGEST_ROUND_TRIP_MS = 4000

interface Sample {
  readonly roundTrip: number
  readonly offset: number
}

/**
 * Tells the time of whoever answers the polls, computer or relay, from the page's steady clock. The phone's date
 * may be wrong by hours and jump. Only the quickest answers count, since nothing held them up on either way.
 */
export class SyncClock {
  #samples: Sample[] = []
  #offset = 0

  /** `start` and `end` are the page's times around a request; false for an answer that can't be used. */
  observe(serverNow: number, start: number, end: number): boolean {
    const roundTrip = end - start
    if (!allFinite(serverNow, start, end) || roundTrip < 0 || roundTrip > LONGEST_ROUND_TRIP_MS) return false
    this.#samples = [...this.#samples, { roundTrip, offset: serverNow - (start + end) / 2 }].slice(
      -KEPT_SAMPLES,
    )
    const best = [...this.#samples]
      .sort((a, b) => a.roundTrip - b.roundTrip)
      .slice(0, BEST_SAMPLES)
      .map(({ offset }) => offset)
      .sort((a, b) => a - b)
    this.#offset = best[Math.floor(best.length / 2)]!
    return true
  }

  /** A time of the page on the other clock. */
  now(pageTime: number): number {
    return pageTime + this.#offset
  }

  /** The command with the moment of its tap on the other clock: what the network holds back is refused there. */
  stamp<Command extends object>(command: Command): Command & { readonly issuedAt?: number } {
    return this.#samples.length > 0 ? { ...command, issuedAt: this.now(performance.now()) } : command
  }

  /** A page that slept can't know what became of either clock. */
  reset(): void {
    this.#samples = []
    this.#offset = 0
  }
}
