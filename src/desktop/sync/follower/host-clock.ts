/** Milliseconds there and back; slower samples tell too little. */
const MAX_ROUND_TRIP = 1000
/** A little slower than the best is as good. */
const SLACK = 10
const RENEW_AFTER_MS = 10_000

export interface Pong {
  /** This computer's steady clock when it asked. */
  readonly t0: number
  /** The host's clock when the question came in, and when the answer left. */
  readonly t1: number
  readonly t2: number
}

/** Estimates how far the host's clock is ahead of this computer's steady one. */
export class HostClock {
  #best: { readonly roundTrip: number; readonly offset: number; readonly at: number } | null = null

  get roundTrip(): number | null {
    return this.#best?.roundTrip ?? null
  }

  /** How long ago the host said `at`; null before the first answer. */
  ageOf(at: number, now: number): number | null {
    return this.#best && now + this.#best.offset - at
  }

  take({ t0, t1, t2 }: Pong, now: number): void {
    const roundTrip = Math.max(0, now - t0 - (t2 - t1))
    if (roundTrip >= MAX_ROUND_TRIP) return
    const best = this.#best
    const isGood = !best || roundTrip <= best.roundTrip + SLACK
    // The network may stay slower, and both clocks drift apart meanwhile.
    const isOld = best && now - best.at >= RENEW_AFTER_MS
    // Nothing arrives before it was sent: somebody has set the host's clock.
    const isRefuted = best && (best.offset > t1 - t0 + SLACK || best.offset < t2 - now - SLACK)
    if (isGood || isOld || isRefuted) this.#best = { roundTrip, offset: (t1 - t0 + (t2 - now)) / 2, at: now }
  }
}
