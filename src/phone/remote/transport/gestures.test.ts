import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createSwipe, type Direction } from '../prompter/swipe'
import { promptFaderBounds } from './fader-bounds'
import type { Gesture, Touch } from './gesture'
import { createHoldSeek } from './hold-seek'
import { createRelativeVolume } from './relative-volume'

const at = (clientX: number, clientY = 500, more: Partial<Touch> = {}): Touch => ({
  pointerId: 1,
  isPrimary: true,
  button: 0,
  clientX,
  clientY,
  ...more,
})

const secondFinger = at(200, 500, { pointerId: 2, isPrimary: false })

beforeEach(() => {
  vi.useFakeTimers()
})

describe('seeking', () => {
  let player: { ready: boolean; card: string; position: number }
  let sought: number[]
  let shown: (number | null)[]
  let gesture: ReturnType<typeof createHoldSeek>

  beforeEach(() => {
    player = { ready: true, card: 'a', position: 60 }
    sought = []
    shown = []
    gesture = createHoldSeek({
      ready: () => player.ready,
      context: () => player.card,
      value: () => player.position,
      duration: () => 200,
      travel: () => 300,
      show: (_, value) => shown.push(value),
      hide: () => shown.push(-1),
      commit: (value) => sought.push(value),
    })
  })

  const hold = () => {
    gesture.down(at(100))
    vi.advanceTimersByTime(500)
  }

  test('after the hold the playhead moves as the finger does, from where the music is by then', () => {
    gesture.down(at(100))
    player.position = 60.5
    gesture.move(at(104))
    vi.advanceTimersByTime(500)
    expect(shown).toEqual([null, 60.5])
    gesture.move(at(254))
    gesture.up(at(254))
    expect(sought).toEqual([160.5])
  })

  test.each<{ what: string; act?(): void; lifted?: Touch }>([
    { what: 'a hold without a movement' },
    { what: 'a tremble', lifted: at(103) },
    { what: 'a finger that leaves upwards', act: () => gesture.move(at(110, 450)), lifted: at(250, 450) },
    { what: 'a second finger', act: () => gesture.down(secondFinger), lifted: at(250) },
    { what: 'another card', act: () => Object.assign(player, { card: 'b' }), lifted: at(250) },
    {
      what: 'a lost connection',
      act() {
        player.ready = false
        gesture.validate()
        player.ready = true
      },
      lifted: at(250),
    },
  ])('after the hold, $what moves nothing', ({ act, lifted = at(100) }) => {
    hold()
    act?.()
    gesture.up(lifted)
    expect(sought).toEqual([])
    expect([gesture.active, shown.at(-1)]).toEqual([false, -1])
  })

  test('before it, neither a short press nor a finger that slips seeks', () => {
    gesture.down(at(100))
    vi.advanceTimersByTime(300)
    gesture.up(at(250))
    gesture.down(at(100))
    gesture.move(at(110))
    vi.advanceTimersByTime(500)
    gesture.move(at(250))
    gesture.up(at(250))
    expect(sought).toEqual([])
  })

  test('the ends of the card hold the finger', () => {
    hold()
    gesture.move(at(900))
    gesture.up(at(900))
    expect(sought).toEqual([200])
  })
})

describe('the volume', () => {
  let changes: number[]
  let ends: boolean[]
  let gesture: Gesture

  beforeEach(() => {
    changes = []
    ends = []
    gesture = createRelativeVolume({
      ready: () => true,
      value: () => 0.4,
      travel: () => 200,
      change: (value) => changes.push(value),
      show() {},
      end: (isTap) => ends.push(isTap),
    })
    gesture.down(at(0, 500))
  })

  test('follows the finger from where it is, up to its ends', () => {
    gesture.move(at(0, 450))
    gesture.move(at(0, 100))
    gesture.up(at(0, 100))
    expect(changes).toEqual([0.65, 1])
    expect(ends).toEqual([false])
  })

  test('a tap and a tremble change nothing, and press the button below', () => {
    gesture.move(at(0, 497))
    gesture.up(at(0, 497))
    expect([changes, ends]).toEqual([[], [true]])
  })

  test('a second finger ends the drag and doesn’t take it over', () => {
    gesture.move(at(0, 450))
    expect(gesture.down(secondFinger)).toBe(false)
    expect(gesture.move(at(0, 300))).toBe(false)
    expect([changes, ends]).toEqual([[0.65], [false]])
  })
})

describe('a swipe over the pad', () => {
  let now: number
  let show: string
  let fired: Direction[]
  let gesture: Gesture

  beforeEach(() => {
    now = 0
    show = 'evening'
    fired = []
    gesture = createSwipe({
      ready: () => true,
      context: () => show,
      height: () => 200,
      now: () => now,
      paint() {},
      commit: (direction) => fired.push(direction),
    })
    gesture.down(at(100, 500))
  })

  test.each([
    { what: 'up', way: [at(110, 450)], fires: 'next' },
    { what: 'down', way: [at(100, 550)], fires: 'previous' },
    { what: 'too short', way: [at(100, 460)], fires: undefined },
    { what: 'slanting', way: [at(140, 450)], fires: undefined },
    { what: 'sideways first', way: [at(130, 500), at(110, 450)], fires: undefined },
  ])('$what fires $fires', ({ way, fires }) => {
    for (const step of way) gesture.move(step)
    gesture.up(way.at(-1)!)
    expect(fired[0]).toBe(fires)
  })

  test.each<{ what: string; change(): void }>([
    { what: 'after four seconds', change: () => (now = 4001) },
    { what: 'in another show', change: () => (show = 'rehearsal') },
    { what: 'with a second finger', change: () => gesture.down(secondFinger) },
  ])('fires nothing $what', ({ change }) => {
    change()
    gesture.up(at(100, 420))
    expect(fired).toEqual([])
  })
})

test.each([
  { head: 52, pause: 600, column: 844, top: 172, height: 420 },
  { head: 52, pause: 300, column: 600, top: 60, height: 232 },
  { head: 52, pause: 40, column: 600, top: 60, height: 0 },
])('the prompter’s fader fits between $head and $pause', ({ head, pause, column, ...bounds }) => {
  expect(promptFaderBounds(head, pause, column)).toEqual(bounds)
})
