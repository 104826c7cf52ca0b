import type { SyncClock } from '../clock'

const WINDOW_MS = 60_000
const FOR_ONE_ADDRESS = 5
const FOR_ALL = 24

/** Counts how often somebody begins to pair, so that a code can't be found by trying. Belongs to one code. */
export class AttemptBudget {
  readonly #clock: Pick<SyncClock, 'steady'>
  #attempts: { address: string; at: number }[] = []

  constructor(clock: Pick<SyncClock, 'steady'>) {
    this.#clock = clock
  }

  /** Whether this address may try now; spends an attempt when it may. */
  reserve(address: string): boolean {
    const now = this.#clock.steady()
    this.#attempts = this.#attempts.filter(({ at }) => now - at <= WINDOW_MS)
    const own = this.#attempts.filter((attempt) => attempt.address === address)
    if (own.length >= FOR_ONE_ADDRESS || this.#attempts.length >= FOR_ALL) return false
    this.#attempts.push({ address, at: now })
    return true
  }
}
