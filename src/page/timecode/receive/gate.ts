import type { TimecodeFrame } from '#shared/timecode/frames'

const LONGEST_STEP_SECONDS = 0.5

/** Lets a frame through that fits the one before: a single stray message never starts music. */
export class TimecodeGate {
  #last: TimecodeFrame | null = null

  accept(frame: TimecodeFrame): boolean {
    const last = this.#last
    this.#last = frame.reverse ? null : frame
    if (frame.reverse || !frame.running) return !frame.reverse
    if (!last?.running || last.fps !== frame.fps) return false
    const step = frame.position - last.position
    return step > 0 && step <= LONGEST_STEP_SECONDS
  }

  reset(): void {
    this.#last = null
  }
}
