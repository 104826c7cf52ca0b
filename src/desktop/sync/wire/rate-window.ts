import type { SyncClock } from '../clock'

const WINDOW_MS = 1000

/** Lets so many through within a second, counted from the first of them. */
export class RateWindow {
  readonly #clock: Pick<SyncClock, 'steady'>
  readonly #limit: number
  #began = Number.NEGATIVE_INFINITY
  #count = 0

  constructor(clock: Pick<SyncClock, 'steady'>, limit: number) {
    this.#clock = clock
    this.#limit = limit
  }

  pass(): boolean {
    const now = this.#clock.steady()
    if (now - this.#began >= WINDOW_MS) {
      this.#began = now
      this.#count = 0
    }
    if (this.#count >= this.#limit) return false
    this.#count += 1
    return true
  }
}
