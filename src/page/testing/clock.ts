import type { Stop } from '#shared/scope'

interface Entry {
  at: number
  run: () => void
}

/** So many timers at one moment set each other again and again. */
const ENDLESS = 10_000

/** Lets everything that waits for a promise go on. */
function settle(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** A clock that a test moves by hand. What is due runs in order, with promises settled in between. */
export class ManualClock {
  #now = 1000
  #entries: Entry[] = []

  /** Milliseconds. */
  now = (): number => this.#now

  timer = (ms: number, run: () => void): Stop => {
    const entry = { at: this.#now + Math.max(0, ms || 0), run }
    const after = this.#entries.findIndex((other) => other.at > entry.at)
    this.#entries.splice(after < 0 ? this.#entries.length : after, 0, entry)
    return () => {
      const at = this.#entries.indexOf(entry)
      if (at >= 0) this.#entries.splice(at, 1)
    }
  }

  /** Timers that wait: 0 when nothing would ever happen again by itself. */
  get waiting(): number {
    return this.#entries.length
  }

  async advance(seconds: number): Promise<void> {
    const end = this.#now + seconds * 1000
    let atOnce = 0
    await settle()
    for (let next = this.#entries[0]; next && next.at <= end; next = this.#entries[0]) {
      this.#entries.shift()
      atOnce = next.at > this.#now ? 0 : atOnce + 1
      if (atOnce > ENDLESS) throw new Error(`time stands still: ${next.run}`)
      this.#now = Math.max(this.#now, next.at)
      next.run()
      await settle()
    }
    this.#now = end
  }

  /** Runs what is due now, without moving the clock. */
  settle(): Promise<void> {
    return this.advance(0)
  }
}
