import { displayClocks, displayPosition } from '../../common/monitor-math'
import type { HeldFrame } from '../frame'
import type { DisplayPage } from '../page'
import type { Polls } from '../polls'

const EVERY_MS = 32
/** After so long without a newer frame the display says that it is lost. */
export const FRESH_MS = 2000

/** What there is to see at one moment, between two frames of the computer. */
export interface Moment {
  /** Steady, in milliseconds. */
  readonly time: number
  /** Since the last painting. */
  readonly passed: number
  readonly frame: HeldFrame | null
  /** How old the frame is. */
  readonly age: number
  readonly isFresh: boolean
  /** Seconds of the file. */
  readonly position: number
  /** Seconds of the listener. */
  readonly elapsed: number
  readonly remaining: number
}

export type Painter = (moment: Moment) => void

/** Paints what moves by itself, while somebody can see it. */
export function startPainting(page: DisplayPage, polls: Polls, painters: readonly Painter[]): void {
  let request = 0
  let painted = Number.NEGATIVE_INFINITY

  function paint(time: number): void {
    request = requestAnimationFrame(paint)
    if (time - painted < EVERY_MS) return
    const moment = momentAt(time, time - painted)
    painted = time
    for (const painter of painters) painter(moment)
  }

  function momentAt(time: number, passed: number): Moment {
    const { frame, isAvailable, preferences } = page.view
    const age = polls.frameAge
    const position = frame ? displayPosition(frame, age, preferences.compensation) : 0
    const clocks = frame ? displayClocks(frame, position) : { elapsed: 0, remaining: 0 }
    return {
      time,
      passed,
      frame,
      age,
      isFresh: frame !== null && isAvailable && age < FRESH_MS,
      position,
      ...clocks,
    }
  }

  function follow(isSeen: boolean): void {
    cancelAnimationFrame(request)
    if (isSeen) request = requestAnimationFrame(paint)
  }
  document.addEventListener('visibilitychange', () => follow(!document.hidden))
  window.addEventListener('pagehide', () => follow(false))
  window.addEventListener('pageshow', () => follow(!document.hidden))
  follow(!document.hidden)
}
