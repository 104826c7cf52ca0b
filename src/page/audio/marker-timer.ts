import type { Stop } from '#shared/scope'
import type { PageEnv } from '../env'

const SHORTEST_MS = 4
/** Longest wait while the clock of the media stands still. */
const LONGEST_STALL_MS = 250
const LONGEST_MS = 2 ** 31 - 1
/** Positions closer than this are the same. */
export const SAME_POSITION = 1e-6

/** The one timer of a marker watcher, aimed at a position of the media's own clock. */
export class MarkerTimer {
  readonly #timer: PageEnv['timer']
  readonly #position: () => number
  #stop: Stop | null = null
  #aim: { readonly target: number; readonly rate: number } | null = null
  #lastPosition: number | null = null
  /** Wakes in a row that found the clock where it was. */
  #stalls = 0

  constructor(timer: PageEnv['timer'], position: () => number) {
    this.#timer = timer
    this.#position = position
  }

  clear(): void {
    this.#stop?.()
    this.#stop = null
    this.#aim = null
  }

  /** Wakes as soon as possible; what was learnt about a clock that stands still is forgotten. */
  soon(wake: () => void): void {
    this.clear()
    this.#lastPosition = null
    this.#stalls = 0
    this.#arm(0, wake)
  }

  /** Wakes when the media, now at `position`, has reached the target; again and again until it moves there. */
  aimAt(target: number, position: number, rate: number, wake: () => void): void {
    if (this.#aim?.target === target && this.#aim.rate === rate) return
    this.clear()
    const shortest = Math.min(LONGEST_STALL_MS, SHORTEST_MS * 2 ** Math.max(0, Math.min(6, this.#stalls - 1)))
    const delay = Math.min(LONGEST_MS, Math.max(shortest, ((target - position) * 1000) / rate))
    this.#aim = { target, rate }
    this.#arm(delay, () => {
      const now = this.#position()
      const stands = this.#lastPosition !== null && Math.abs(now - this.#lastPosition) < SAME_POSITION
      this.#stalls = stands ? this.#stalls + 1 : 0
      this.#lastPosition = now
      wake()
    })
  }

  #arm(delay: number, wake: () => void): void {
    this.#stop = this.#timer(delay, () => {
      this.#stop = null
      this.#aim = null
      wake()
    })
  }
}
