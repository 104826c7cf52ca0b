import type { Stop } from '#shared/scope'
import { analysisNow } from './levels'

export type StereoLamps = readonly [left: boolean, right: boolean]

interface LampClock {
  now(): number
  timer(ms: number, run: () => void): Stop
}

const pageClock: LampClock = {
  now: analysisNow,
  timer(ms, run) {
    const id = setTimeout(run, ms)
    return () => clearTimeout(id)
  },
}

/**
 * The overload lamps of one view. They follow absolute deadlines, so that they go out on time when the
 * sound has stopped, and hold one timer at most, and only while a lamp is lit and can be seen.
 */
export class MonitorOverloadIndicator {
  readonly #paint: (lamps: StereoLamps) => void
  readonly #clock: LampClock
  #deadlines: readonly [number, number] = [0, 0]
  #visible = true
  #disposed = false
  #stopTimer: Stop | null = null
  #painted: StereoLamps | null = null

  constructor(paint: (lamps: StereoLamps) => void, clock: LampClock = pageClock) {
    this.#paint = paint
    this.#clock = clock
  }

  update([left, right]: readonly [number, number]): void {
    this.#deadlines = [left, right]
    this.#refresh()
  }

  setVisible(visible: boolean): void {
    this.#visible = visible
    this.#refresh()
  }

  clear(): void {
    this.#stopTimer?.()
    this.#stopTimer = null
  }

  dispose(): void {
    this.#disposed = true
    this.clear()
  }

  #refresh(): void {
    if (this.#disposed || !this.#visible) {
      this.clear()
      return
    }
    const [left, right] = this.#deadlines.map((deadline) => deadline - this.#clock.now()) as [number, number]
    const lamps: StereoLamps = [left > 0, right > 0]
    if (lamps[0] !== this.#painted?.[0] || lamps[1] !== this.#painted?.[1]) {
      this.#painted = lamps
      this.#paint(lamps)
    }
    const lit = [left, right].filter((remaining) => remaining > 0)
    if (lit.length === 0) this.clear()
    else {
      this.#stopTimer ??= this.#clock.timer(Math.min(...lit), () => {
        this.#stopTimer = null
        this.#refresh()
      })
    }
  }
}
