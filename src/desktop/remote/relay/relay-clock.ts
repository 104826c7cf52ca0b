import { type Frame, isTime } from './frames'

const MAX_ROUND_TRIP_MS = 60_000
const BEST_FOR_MS = 60_000

/** The relay's clock is not ours: every time that it names is led back to this computer's. */
export class RelayClock {
  readonly #now: () => number
  #offset = 0
  #roundTripMs = Number.POSITIVE_INFINITY
  #takenAt = 0

  constructor(now: () => number) {
    this.#now = now
  }

  /** The relay told its time somewhere between these two moments. */
  set(time: number, askedAt: number): void {
    const now = this.#now()
    this.#take(time - (askedAt + now) / 2, now - askedAt)
  }

  /** A measurement of the relay's own. One with a long way is worth little while a better one is new. */
  correct({ offset, roundTripMs }: Frame): void {
    if (!isTime(offset) || !isTime(roundTripMs) || roundTripMs < 0 || roundTripMs > MAX_ROUND_TRIP_MS) return
    const isOld = Math.abs(this.#now() - this.#takenAt) > BEST_FOR_MS
    if (isOld || roundTripMs <= this.#roundTripMs * 1.5) this.#take(offset, roundTripMs)
  }

  #take(offset: number, roundTripMs: number): void {
    this.#offset = offset
    this.#roundTripMs = roundTripMs
    this.#takenAt = this.#now()
  }

  there(): number {
    return this.#now() + this.#offset
  }

  toHere(time: number): number {
    return time - this.#offset
  }
}
