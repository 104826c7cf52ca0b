import type { Stop } from '#shared/scope'

/** All that sessions know of time, so that a test can turn it on. */
export interface SyncClock {
  /** Milliseconds that go on evenly, whatever the computer's clock is set to: every duration counts on them. */
  steady(): number
  /** Milliseconds since the epoch, for what people and other computers read. */
  wall(): number
  after(ms: number, run: () => void): Stop
  every(ms: number, run: () => void): Stop
}

export const systemClock: SyncClock = {
  steady: () => performance.now(),
  wall: Date.now,
  after(ms, run) {
    const timer = setTimeout(run, ms)
    return () => clearTimeout(timer)
  },
  every(ms, run) {
    const timer = setInterval(run, ms)
    return () => clearInterval(timer)
  },
}
