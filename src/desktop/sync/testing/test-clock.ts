import type { Stop } from '#shared/scope'
import type { SyncClock } from '../clock'

/** So much passes at each look: a machine that is busy for seconds lets no time run out meanwhile. */
const STEP_MS = 1

interface Timer {
  due: number
  readonly every: number | null
  readonly run: () => void
}

/** Time that a test can turn on: whatever is due by then happens at once, and in its order. Left alone, it creeps. */
export class TestClock implements SyncClock {
  #now = 0
  #wallAhead = 0
  #creeping: NodeJS.Timeout | null = null
  readonly #timers = new Set<Timer>()

  steady = () => {
    this.#creep()
    return this.#now
  }
  wall = () => Date.UTC(2024, 0, 1) + Math.round(this.steady()) + this.#wallAhead
  after = (ms: number, run: () => void): Stop => this.#add({ due: this.#now + ms, every: null, run })
  every = (ms: number, run: () => void): Stop => this.#add({ due: this.#now + ms, every: ms, run })

  advance(ms: number): void {
    const end = this.#now + ms
    for (let next = this.#next(); next && next.due <= end; next = this.#next()) {
      this.#now = Math.max(this.#now, next.due)
      if (next.every === null) this.#timers.delete(next)
      else next.due += next.every
      next.run()
    }
    this.#now = Math.max(this.#now, end)
  }

  /** Somebody sets the computer's clock; time itself goes on as before. */
  setWall(ms: number): void {
    this.#wallAhead += ms
  }

  #next(): Timer | undefined {
    return [...this.#timers].sort((one, other) => one.due - other.due)[0]
  }

  #add(timer: Timer): Stop {
    this.#timers.add(timer)
    this.#creep()
    return () => void this.#timers.delete(timer)
  }

  /** For as long as somebody waits. */
  #creep(): void {
    this.#creeping ??= setInterval(() => {
      if (this.#timers.size > 0) return this.advance(STEP_MS)
      clearInterval(this.#creeping!)
      this.#creeping = null
    }, STEP_MS).unref()
  }
}
