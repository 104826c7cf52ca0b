import { expect, it, vi } from 'vitest'
import { startAutoScroll } from './auto-scroll'

/** A text of 400 px in a field of 100 that takes whole pixels only, and frames that come when they are asked for. */
function open(options: { speed: number; repeat?: boolean; height?: number; round?: typeof Math.round }) {
  let waiting: ((now: number) => void) | null = null
  let top = 0
  const defaultView = {
    requestAnimationFrame: (run: (now: number) => void) => {
      waiting = run
      return 1
    },
    cancelAnimationFrame: () => {},
  }
  const field = {
    ownerDocument: { hidden: false, defaultView },
    scrollHeight: options.height ?? 400,
    clientHeight: 100,
    get scrollTop() {
      return top
    },
    set scrollTop(to: number) {
      top = (options.round ?? Math.floor)(to)
    },
  }
  const onEnd = vi.fn()
  startAutoScroll(field as unknown as HTMLElement, { speed: options.speed, repeat: !!options.repeat, onEnd })
  let now = 0
  const run = (ms: number, step = 1000 / 60) => {
    for (const until = now + ms; now < until - 1e-6; ) {
      now += step
      const due = waiting
      waiting = null
      due?.(now)
    }
    return top
  }
  run(0.001, 0.001)
  return { run, onEnd }
}

it.each([
  ['down', Math.floor],
  ['to the nearest', Math.round],
])('keeps its speed where positions are rounded %s, and never jumps after a late frame', (_, round) => {
  const { run } = open({ speed: 24, round })
  expect(Math.abs(run(2000) - 48)).toBeLessThanOrEqual(1)
  const before = run(0)
  expect(run(2000, 2000) - before).toBeLessThanOrEqual(4)
})

it('ends at the bottom, or rests there and begins anew', () => {
  const once = open({ speed: 3000 })
  once.run(500)
  expect(once.onEnd).toHaveBeenCalledOnce()
  const again = open({ speed: 3000, repeat: true })
  expect(again.run(1000)).toBe(300)
  expect(again.run(560)).toBeLessThan(300)
  expect(again.onEnd).not.toHaveBeenCalled()
})

it('has nothing to do for a text that fits', () => {
  const short = open({ speed: 24, height: 90 })
  expect(short.onEnd).toHaveBeenCalledOnce()
})
