import type { SyncClock } from '../clock'

/** Of all music that a host sends: a network that also carries the show must stay free. */
export const BYTES_A_SECOND = 8 * 1024 * 1024
/** Time that a follower has spent on bringing a file to its disk may be made good. */
const CREDIT_MS = 250

/** Waits until the next so many bytes may leave. */
export type Pace = (bytes: number) => Promise<void>

/** Shares the rate among all transfers, in the order in which they ask. */
export function createPace(clock: SyncClock): Pace {
  let free = Number.NEGATIVE_INFINITY
  return (bytes) => {
    const now = clock.steady()
    const begins = Math.max(now - CREDIT_MS, free)
    free = begins + (bytes * 1000) / BYTES_A_SECOND
    return new Promise((resolve) => void clock.after(Math.max(1, begins - now), resolve))
  }
}
