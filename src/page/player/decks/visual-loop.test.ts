import { beforeEach, describe, expect, it } from 'vitest'
import { createStageWaveClock } from './stage-wave-clock'
import { startVisualPlaybackLoop, type VisualLoopOptions } from './visual-loop'

/** A display whose frames are drawn one by one. */
function display() {
  let now = 0
  let visible = true
  let pending: ((now: number) => void) | null = null
  let seen = () => {}
  const timers: { at: number; run: () => void }[] = []
  return {
    now: () => now,
    frame(run: (now: number) => void) {
      pending = run
      return () => {
        pending = null
      }
    },
    timer(ms: number, run: () => void) {
      const timer = { at: now + ms, run }
      timers.push(timer)
      return () => void timers.splice(timers.indexOf(timer), 1)
    },
    visible: () => visible,
    onVisible(changed: () => void) {
      seen = changed
      return () => {}
    },
    onFocus: () => () => {},
    get sleeps() {
      return pending === null
    },
    draw(at: number) {
      now = at
      const run = pending
      pending = null
      run?.(at)
    },
    wait(ms: number) {
      for (const end = now + ms; ; ) {
        const next = timers.filter((timer) => timer.at <= end).sort((a, b) => a.at - b.at)[0]
        if (!next) break
        now = next.at
        timers.splice(timers.indexOf(next), 1)
        next.run()
      }
    },
    show(next: boolean) {
      visible = next
      seen()
    },
  }
}

let screen: ReturnType<typeof display>
let painted: number[]
let smoothed: number[]
let errors: unknown[]
let demand: boolean
let tellDemand: () => void
beforeEach(() => {
  screen = display()
  painted = []
  smoothed = []
  errors = []
  demand = true
})

const start = (options: Partial<VisualLoopOptions> = {}) =>
  startVisualPlaybackLoop(screen, {
    paint: () => painted.push(screen.now()),
    smooth: {
      paint: () => smoothed.push(screen.now()),
      active: () => demand,
      subscribe(changed) {
        tellDemand = changed
        return () => {}
      },
    },
    onError: (error) => errors.push(error),
    ...options,
  })

const gaps = (times: number[]) => times.slice(2).map((time, at) => Math.round(time - times[at + 1]!))

describe('the paint loop', () => {
  it.each([
    [60, [17], 29],
    [120, [17], 29],
    [144, [14, 21], 29],
    [240, [17], 29],
  ])('moves sixty times a second on a display of %i Hz', (hertz, expected, atLeast) => {
    start()
    for (let frame = 1; frame <= hertz / 2; frame += 1) screen.draw((frame * 1000) / hertz)
    expect(new Set(gaps(smoothed))).toEqual(new Set(expected))
    expect(smoothed.length).toBeGreaterThanOrEqual(atLeast)
    expect(painted.length).toBeLessThanOrEqual(16)
  })

  it('sleeps in a hidden window, and shows no old position when that is seen again', () => {
    start()
    screen.show(false)
    screen.draw(100)
    expect([painted, screen.sleeps]).toEqual([[0], true])
    screen.show(true)
    expect([painted, smoothed, screen.sleeps]).toEqual([[0, 100], [0, 100], false])
  })

  it('serves other windows at a steady pace while this one is hidden, without frames', () => {
    const stop = start({ monitor: true })
    screen.show(false)
    painted.length = 0
    screen.wait(200)
    expect([painted, screen.sleeps]).toEqual([[50, 100, 150, 200], true])
    demand = false
    screen.show(true)
    expect(screen.sleeps).toBe(true)
    demand = true
    tellDemand()
    expect(screen.sleeps).toBe(false)
    stop()
    painted.length = 0
    screen.wait(200)
    expect([painted, screen.sleeps]).toEqual([[], true])
  })

  it('goes on after failures, and reports them sparingly', () => {
    start({
      paint() {
        throw new Error('broken')
      },
    })
    for (const at of [3000, 4900, 5100, 9000]) screen.draw(at)
    expect(errors).toHaveLength(2)
    expect(screen.sleeps).toBe(false)
  })
})

it('gives each view its position, whatever happens to the others', () => {
  const clock = createStageWaveClock()
  const seen: string[] = []
  const changes: boolean[] = []
  clock.subscribeDemand(() => changes.push(clock.hasSubscribers()))
  const leave = clock.subscribe('a', () => {
    clock.subscribe('b', () => seen.push('late'))
    throw new Error('view')
  })
  clock.subscribe('a', (seconds) => seen.push(`a ${seconds}`))
  const leaveB = clock.subscribe('b', (seconds) => seen.push(`b ${seconds}`))
  clock.subscribe('gone', () => seen.push('never'))
  const read = (id: string) => ({ a: 1, b: 2 })[id]
  expect(() => clock.paint(read)).toThrow('view')
  expect(seen).toEqual(['a 1', 'b 2'])
  leave()
  leave()
  leaveB()
  seen.length = 0
  clock.paint(read)
  expect(seen).toEqual(['a 1', 'late'])
  expect(changes).toEqual([true])
})
