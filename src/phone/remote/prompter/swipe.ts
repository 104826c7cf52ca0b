import { clamp } from '#shared/values'
import type { Gesture, Touch } from '../transport/gesture'

export type Direction = 'next' | 'previous'

const SIDEWAYS = 25
const UPRIGHT = 1.35
const LONGEST_MS = 4000
const FURTHEST = 80

export interface SwipeOptions {
  ready(): boolean
  /** The show that the finger saw. */
  context(): string
  /** Of the pad, in px. */
  height(): number
  now(): number
  /** Lets the pad follow the finger; a direction is the one that would be taken now. */
  paint(offset: number, direction: Direction | null): void
  commit(direction: Direction): void
}

/** A swipe up or down that fires the next or the previous cue. A hasty, slanting or slow one fires nothing. */
export function createSwipe(options: SwipeOptions): Gesture {
  let swipe: {
    readonly landed: Touch
    readonly context: string
    readonly at: number
    isRejected: boolean
  } | null = null

  function cancel(): void {
    if (!swipe) return
    swipe = null
    options.paint(0, null)
  }

  function directionOf(touch: Touch): Direction | null {
    if (!swipe || swipe.isRejected) return null
    const across = Math.abs(touch.clientX - swipe.landed.clientX)
    const along = touch.clientY - swipe.landed.clientY
    const threshold = clamp(options.height() * 0.22, 38, 64)
    if (Math.abs(along) < threshold || Math.abs(along) <= UPRIGHT * across) return null
    return along < 0 ? 'next' : 'previous'
  }

  const isOwn = ({ pointerId }: Touch) => swipe?.landed.pointerId === pointerId

  return {
    get active() {
      return swipe !== null
    },
    down(touch) {
      if (swipe || !touch.isPrimary) {
        cancel()
        return false
      }
      if (touch.button !== 0 || !options.ready()) return false
      swipe = { landed: touch, context: options.context(), at: options.now(), isRejected: false }
      return true
    },
    move(touch) {
      if (!swipe || !isOwn(touch)) return false
      const across = Math.abs(touch.clientX - swipe.landed.clientX)
      const along = touch.clientY - swipe.landed.clientY
      if (across > SIDEWAYS && across > Math.abs(along)) swipe.isRejected = true
      options.paint(clamp(along, -FURTHEST, FURTHEST), directionOf(touch))
      return true
    },
    up(touch) {
      if (!swipe || !isOwn(touch)) return false
      const isValid =
        options.ready() && options.context() === swipe.context && options.now() - swipe.at <= LONGEST_MS
      const direction = isValid ? directionOf(touch) : null
      cancel()
      if (direction) options.commit(direction)
      return true
    },
    cancel,
  }
}
