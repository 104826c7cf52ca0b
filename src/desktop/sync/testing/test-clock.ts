import type { Stop } from '#shared/scope'
import type { SyncClock } from '../clock'

interface Timer {
  due: number
  readonly every: number | null
  readonly run: () => void
}

/** Real time that a test can turn on: whatever is due by then happens at once, and in its order. */
export class TestClock implements SyncClock {
  #ahead = 0
  #wallAhead = 0
  readonly #timers = new Set<Timer>()

  steady = () => performance.now() + this.#ahead
  wall = () => Math.round(Date.now() + this.#ahead + this.#wallAhead)
  after = (ms: number, run: () => void): Stop => this.#add({ due: this.steady() + ms, every: null, run })
  every = (ms: number, run: () => void): Stop => this.#add({ due: this.steady() + ms, every: ms, run })

  advance(ms: number): void {
    const end = this.steady() + ms
    for (let next = this.#next(); next && next.due <= end; next = this.#next()) {
      this.#ahead += Math.max(0, next.due - this.steady())
      this.#fire(next)
    }
    this.#ahead += Math.max(0, end - this.steady())
  }

  /** Somebody sets the computer's clock; time itself goes on as before. */
  setWall(ms: number): void {
    this.#wallAhead += ms
  }

  #next(): Timer | undefined {
    return [...this.#timers].sort((one, other) => one.due - other.due)[0]
  }

  #fire(timer: Timer): void {
    if (timer.every === null) this.#timers.delete(timer)
    else timer.due += timer.every
    timer.run()
  }

  #add(timer: Timer): Stop {
    this.#timers.add(timer)
    const wait = () => {
      const real = setTimeout(
        () => {
          if (!this.#timers.has(timer)) return
          if (timer.due <= this.steady()) this.#fire(timer)
          wait()
        },
        Math.max(1, timer.due - this.steady()),
      )
      real.unref()
    }
    wait()
    return () => void this.#timers.delete(timer)
  }
}
