// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLineMotion } from './line-motion'

const view = document.defaultView!
let now = 0
let position = 0
/**
 * One entry for each animation that was not cancelled. Nothing here finishes by itself, so only a
 * cancel takes an element out.
 */
let gliding: Element[] = []
let still = { matches: false, changed: () => {} }

beforeEach(() => {
  now = 1000
  position = 10
  gliding = []
  still = { matches: false, changed: () => {} }
  vi.spyOn(view.performance, 'now').mockImplementation(() => now)
  view.matchMedia = () =>
    ({
      // A getter, so that a test can change the wish after the query was handed out.
      get matches() {
        return still.matches
      },
      addEventListener: (_: string, changed: () => void) => Object.assign(still, { changed }),
      removeEventListener() {},
    }) as unknown as MediaQueryList
  // jsdom has no animate of its own. This must be a function, not an arrow, to know which element
  // it was called on.
  view.Element.prototype.animate = function (this: Element) {
    gliding.push(this)
    const cancel = () => {
      gliding = gliding.filter((one) => one !== this)
    }
    return { cancel, onfinish: null } as unknown as Animation
  }
})
afterEach(() => vi.restoreAllMocks())

function display(rowHeight = 40) {
  document.body.innerHTML = '<div><p><b></b></p><p><b></b></p><p><b></b></p></div>'
  const host = document.body.firstElementChild as HTMLElement
  const rows = Array.from(host.children) as [HTMLElement, HTMLElement, HTMLElement]
  // jsdom lays nothing out, so the rows get their places by hand: 0, 40 and 80 at the default
  // height.
  for (const [at, row] of rows.entries()) Object.defineProperty(row, 'offsetTop', { value: at * rowHeight })
  const motion = createLineMotion(host)
  return {
    motion,
    /** The clock of the display, with what the music did since its last tick. */
    tick(seconds = 0.1, advance = seconds, playing = true) {
      now += seconds * 1000
      // Clock and music part when advance differs from seconds: tick(0.1, 5) is 100 ms on the
      // clock but 5 s in the song.
      position += advance
      motion.sample(position, 1, playing)
    },
    /** How many elements glide once this line is shown. */
    show(line: number, { key = 'song', lengthMs = 1000 } = {}) {
      motion.place(rows, { line, key, upperText: line > 0 ? `line ${line - 1}` : '', lengthMs })
      return gliding.length
    },
    // The rows are paragraphs, so a div in the host can only be the copy of the line that leaves.
    ghost: () => host.querySelector('div')?.textContent,
  }
}

it('rows glide when the next line is sung, and the one that leaves goes with them', () => {
  const { tick, show, ghost } = display()
  tick()
  tick()
  expect([show(-1), show(0), ghost()]).toEqual([0, 3, undefined])
  tick()
  expect([show(1), show(2), ghost()]).toEqual([3, 4, 'line 0'])
  // The same line again lets the motion finish.
  expect(show(2)).toBe(4)
})

interface Change {
  tick?: [seconds: number, advance?: number, playing?: boolean]
  line?: number
  placement?: { key?: string; lengthMs?: number }
  still?: boolean
}

it.each<[string, Change]>([
  ['a jump of two lines', { line: 3 }],
  ['a step back', { line: 0 }],
  ['another song or size', { placement: { key: 'other' } }],
  ['a line that is gone at once', { placement: { lengthMs: 72 } }],
  ['a pause', { tick: [0.1, 0, false] }],
  ['a seek', { tick: [0.1, 5] }],
  ['a loop', { tick: [0.1, -0.02] }],
  ['a display that slept', { tick: [0.6] }],
  ['a wish for less motion', { still: true }],
])('%s changes the rows at once', (_, { tick: given, line = 2, placement, still: wish = false }) => {
  const { tick, show } = display()
  tick()
  tick()
  show(1)
  // Set without calling the change listener, so the wish has to be read anew when the rows are
  // placed.
  still.matches = wish
  if (given) tick(...given)
  expect(show(line, placement)).toBe(0)
})

it('a motion ends early when the music jumps, when motion is unwanted and with its display', () => {
  const moving = () => {
    const shown = display()
    shown.tick()
    shown.tick()
    shown.show(1)
    expect(shown.show(2)).toBe(4)
    return shown
  }
  // A slip back of 10 ms is let pass, while half a second back ends the motion.
  moving().tick(0.1, -0.01)
  expect(gliding).toHaveLength(4)
  // The displays share this list, so four leftovers would make the next count 8 instead of 4.
  gliding = []
  moving().tick(0.1, -0.5)
  expect(gliding).toEqual([])
  moving()
  still.matches = true
  still.changed()
  expect(gliding).toEqual([])
  still.matches = false
  const { motion, ghost } = moving()
  motion.destroy()
  expect([gliding, ghost()]).toEqual([[], undefined])
})

it('rows that lie on each other stay where they are', () => {
  // At a row height of 0 the rows have no distance to travel.
  const { tick, show } = display(0)
  tick()
  tick()
  show(1)
  expect(show(2)).toBe(0)
})

it('a long line keeps the size that fits it on its way up', () => {
  const { motion, tick } = display()
  const starts: string[] = []
  view.Element.prototype.animate = ((frames: Keyframe[]) => {
    starts.push(String(frames[0]!.transform))
    return { cancel() {} }
  }) as unknown as Element['animate']
  const place = (line: number, sizes: readonly number[]) => {
    const rows = Array.from<HTMLElement>(document.querySelectorAll('p')) as [
      HTMLElement,
      HTMLElement,
      HTMLElement,
    ]
    for (const [at, row] of rows.entries()) {
      const text = row.firstElementChild as HTMLElement
      text.style.fontSize = `${sizes[at]}px`
    }
    motion.place(rows, { line, key: 'song', upperText: '', lengthMs: 1000 })
  }
  tick()
  tick()
  place(1, [28, 40, 10])
  place(2, [28, 10, 28])
  // The line that was third at 10 px now stands in the middle at 10 px, so its scale starts at 10
  // / 10 = 1; measuring against the middle row's former 40 px would give 4.
  expect(starts[1]).toContain('scale(1)')
})
