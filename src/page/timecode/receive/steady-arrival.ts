/** Later than this no frame comes from where the others do. */
const LONGEST_WAIT_MS = 500
/** So far behind the earliest ones, the timecode itself is elsewhere, when so many frames in a row say it. */
const TOLERANCE_MS = 100
const BELIEVED = 5
/** The sender's clock is another one than this computer's: their difference is followed within half a minute. */
const FOLLOWED_PART = 1 / 500

/**
 * Frames come late, never early: a busy computer holds some of them up, and a sound input then stays behind for good.
 * So the earliest ones tell when the timecode was where.
 */
export class SteadyArrival {
  /** The moment at which the timecode was at 0. */
  #zero = Number.POSITIVE_INFINITY
  #farBehind = 0

  /** When a frame that came at `at` (milliseconds) really was complete. */
  of(seconds: number, at: number): number {
    const zero = at - seconds * 1000
    const late = zero - this.#zero
    this.#farBehind = late > TOLERANCE_MS ? this.#farBehind + 1 : 0
    if (late < 0 || late > LONGEST_WAIT_MS || this.#farBehind >= BELIEVED) this.#zero = zero
    else this.#zero += late * FOLLOWED_PART
    return this.#zero + seconds * 1000
  }

  reset(): void {
    this.#zero = Number.POSITIVE_INFINITY
  }
}
