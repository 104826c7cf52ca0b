import { clamp } from '#shared/values'
import type { Gesture, Touch } from './gesture'

const HOLD_MS = 500
/** A finger that moves further while it waits wants something else. */
const WAITING_SLIP = 8
const FIRST_STEP = 4
const VERTICAL_EXIT = 40
const VERTICAL_SHARE = 1.5

export interface HoldSeekOptions {
  /** Seeking is possible now. */
  ready(): boolean
  /** What is being sought in; another one ends the gesture. */
  context(): string
  /** Seconds into the file, and its length. */
  value(): number
  duration(): number
  /** The way of the finger that spans the whole length, in px. */
  travel(): number
  show(touch: Touch, value: number | null): void
  /** Takes back what `show` has shown. */
  hide(): void
  commit(value: number): void
}

interface Held {
  readonly pointerId: number
  readonly landed: Touch
  /** The finger's last place, and where it stood when the hold ended. */
  latest: Touch
  readonly context: string
  seeking: { readonly from: Touch; readonly start: number; readonly duration: number; value: number } | null
}

/**
 * Seeking by touch: hold, then drag. The playhead follows the movement and never jumps to the finger, and every
 * doubt ends the gesture without a command.
 */
export function createHoldSeek(options: HoldSeekOptions): Gesture & { validate(): void } {
  let held: Held | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function cancel(): void {
    if (!held) return
    clearTimeout(timer)
    held = null
    options.hide()
  }

  /** The gesture's own finger, while everything is as it was. */
  function own({ pointerId }: Touch): Held | null {
    validate()
    return held?.pointerId === pointerId ? held : null
  }
  function validate(): void {
    if (held && !(options.ready() && options.context() === held.context)) cancel()
  }

  function unlock(): void {
    validate()
    if (!held) return
    const duration = options.duration()
    const start = clamp(options.value(), 0, duration)
    held.seeking = { from: held.latest, start, duration, value: start }
    options.show(held.latest, start)
  }

  function follow(touch: Touch): void {
    if (!held) return
    held.latest = touch
    const { seeking } = held
    if (!seeking) {
      const slip = Math.hypot(touch.clientX - held.landed.clientX, touch.clientY - held.landed.clientY)
      if (slip > WAITING_SLIP) cancel()
      return
    }
    const across = touch.clientX - seeking.from.clientX
    const along = Math.abs(touch.clientY - seeking.from.clientY)
    if (along > VERTICAL_EXIT && along > VERTICAL_SHARE * Math.abs(across)) {
      cancel()
      return
    }
    if (seeking.value === seeking.start && Math.abs(across) < FIRST_STEP) return
    const value = seeking.start + (across / Math.max(1, options.travel())) * seeking.duration
    seeking.value = clamp(Math.round(value * 10) / 10, 0, seeking.duration)
    options.show(touch, seeking.value)
  }

  return {
    get active() {
      return held !== null
    },
    down(touch) {
      if (held) {
        cancel()
        return false
      }
      if (!options.ready() || !touch.isPrimary || touch.button !== 0) return false
      held = {
        pointerId: touch.pointerId,
        landed: touch,
        latest: touch,
        context: options.context(),
        seeking: null,
      }
      timer = setTimeout(unlock, HOLD_MS)
      options.show(touch, null)
      return true
    },
    move(touch) {
      if (!own(touch)) return false
      follow(touch)
      return true
    },
    up(touch) {
      const ending = own(touch)
      if (!ending) return false
      const { latest } = ending
      if (latest.clientX !== touch.clientX || latest.clientY !== touch.clientY) follow(touch)
      const seeking = held?.seeking
      cancel()
      if (seeking && seeking.value !== seeking.start) options.commit(seeking.value)
      return true
    },
    cancel,
    validate,
  }
}
