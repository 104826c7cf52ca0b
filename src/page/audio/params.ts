import type { Stop } from '#shared/scope'
import type { PageEnv } from '../env'

const FALL_SEGMENTS = 64

const CLOCK_STANDS_MS = 0.2
const CLOCK_LIMIT_MS = 4

/**
 * The present moment for a ramp that begins now. The audio thread works in bursts of some 20 ms: read in
 * the middle of one, its clock is in the past at once, and the ramp begins with a step. So it is read
 * until it stands still.
 */
export function audioNow(context: BaseAudioContext): number {
  const limit = performance.now() + CLOCK_LIMIT_MS
  for (;;) {
    const now = context.currentTime
    const read = performance.now()
    while (performance.now() - read < CLOCK_STANDS_MS);
    if (context.currentTime === now || performance.now() > limit) return now
  }
}

/** Ends all scheduled changes and leaves the value where it stands at this moment. */
export function holdParam(param: AudioParam, now: number): void {
  if (typeof param.cancelAndHoldAtTime === 'function') {
    param.cancelAndHoldAtTime(now)
    return
  }
  const value = param.value
  param.cancelScheduledValues(now)
  param.setValueAtTime(value, now)
}

/** What was set last, and for when. */
const lastSet = new WeakMap<AudioParam, { value: number; from: number }>()

/** Sets a value at once, whatever was scheduled. */
export function setParam(param: AudioParam, value: number, now: number): void {
  param.cancelScheduledValues(now)
  param.setValueAtTime(value, now)
  lastSet.set(param, { value, from: now })
}

/** The value at this moment. The parameter itself tells the one of the last burst, which may be older than its last change. */
export function valueNow(param: AudioParam, context: BaseAudioContext): number {
  const last = lastSet.get(param)
  return last && last.from >= context.currentTime ? last.value : param.value
}

/** Approaches a value without a step: two thirds of the way after each time constant. */
export function glideParam(param: AudioParam, target: number, now: number, timeConstant: number): void {
  holdParam(param, now)
  param.setTargetAtTime(target, now, timeConstant)
}

/** A fall along a quadratic curve, steep at first and soft at the end. A rise is set in one step. */
export function scheduleFadeDown(
  param: AudioParam,
  from: number,
  target: number,
  start: number,
  duration: number,
): void {
  param.setValueAtTime(from, start)
  if (!(duration > 0) || !(from > target)) {
    param.setValueAtTime(target, start + Math.max(0, duration || 0))
    return
  }
  scheduleFall(param, from, target, start, duration)
}

/** The pieces of the quadratic fall alone, from a level that the parameter already has at its start. */
export function scheduleFall(
  param: AudioParam,
  from: number,
  target: number,
  start: number,
  duration: number,
): void {
  for (let step = 1; step <= FALL_SEGMENTS; step++) {
    const left = 1 - step / FALL_SEGMENTS
    param.linearRampToValueAtTime(
      target + (from - target) * left * left,
      start + (duration * step) / FALL_SEGMENTS,
    )
  }
}

/**
 * Runs the work once the audio clock has passed a moment: a timer wakes, the clock decides. While the
 * clock stands still, "run" lets the work go on at the timer, "wait" holds it until the context runs again.
 */
export function whenAudioTimePassed(
  context: BaseAudioContext,
  timer: PageEnv['timer'],
  deadline: number,
  { pollMs, standing }: { pollMs: number; standing: 'run' | 'wait' },
  run: () => void,
): Stop {
  let stop: Stop = () => {}
  const check = (timerFired: boolean) => {
    const left = deadline - context.currentTime
    const stands = context.state !== 'running' && context.state !== 'closed'
    if (left <= 0 || context.state === 'closed' || (stands && standing === 'run' && timerFired)) {
      stop = () => {}
      run()
    } else if (stands && standing === 'wait') {
      const resumed = () => {
        if (context.state !== 'running' && context.state !== 'closed') return
        stop()
        check(false)
      }
      context.addEventListener('statechange', resumed)
      stop = () => context.removeEventListener('statechange', resumed)
    } else {
      stop = timer(Math.max(pollMs, Math.ceil(left * 1000)), () => check(true))
    }
  }
  check(false)
  return () => stop()
}
