import { clamp } from '#shared/values'
import type { Gesture, Touch } from './gesture'

const FIRST_STEP = 4

export const wholePercent = (value: number): number => Math.round(clamp(value, 0, 1) * 100) / 100

export interface RelativeVolumeOptions {
  ready(): boolean
  value(): number
  /** The way of the finger from silence to full volume, in px. */
  travel(): number
  change(value: number): void
  show(touch: Touch, value: number): void
  /** The finger has gone, or lost its hold; only a tap may press what lies under it. */
  end(isTap: boolean): void
}

/** The volume follows the movement of a finger, wherever it lands: a tap never changes it. */
export function createRelativeVolume(options: RelativeVolumeOptions): Gesture {
  let drag: {
    readonly pointerId: number
    readonly height: number
    readonly start: number
    readonly travel: number
    value: number
    moved: boolean
  } | null = null

  function end(isTap: boolean): void {
    if (!drag) return
    drag = null
    options.end(isTap)
  }
  const cancel = () => end(false)

  const isOwn = ({ pointerId }: Touch) => drag?.pointerId === pointerId

  return {
    get active() {
      return drag !== null
    },
    down(touch) {
      if (drag) {
        cancel()
        return false
      }
      if (!options.ready() || !touch.isPrimary || touch.button !== 0) return false
      const start = clamp(options.value(), 0, 1)
      const travel = clamp(options.travel() || 240, 180, 320)
      drag = {
        pointerId: touch.pointerId,
        height: touch.clientY,
        start,
        travel,
        value: start,
        moved: false,
      }
      options.show(touch, start)
      return true
    },
    move(touch) {
      if (!drag || !isOwn(touch)) return false
      if (!options.ready()) {
        cancel()
        return false
      }
      const rise = drag.height - touch.clientY
      if (!drag.moved && Math.abs(rise) < FIRST_STEP) return true
      drag.moved = true
      const value = wholePercent(drag.start + rise / drag.travel)
      options.show(touch, value)
      if (value !== drag.value) {
        drag.value = value
        options.change(value)
      }
      return true
    },
    up(touch) {
      if (!drag || !isOwn(touch)) return false
      end(!drag.moved)
      return true
    },
    cancel,
  }
}
