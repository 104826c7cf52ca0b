// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import type { MonitorReply } from '#shared/remote/records'
import { clockSize } from './fit'
import { mergeFrame } from './frame'
import { keepPreferences, readPreferences } from './preferences'
import { chromeScale } from './scale'
import { viewportHeight } from './viewport'

// The tests share one storage; preferences kept by one would otherwise change what the next one
// reads.
beforeEach(() => localStorage.clear())

/**
 * A string is stored as it is, which lets a test put broken JSON there; other values are stored as
 * JSON.
 */
const stored = (value: unknown) => {
  localStorage.setItem('ombrix-phone-monitor-v1', typeof value === 'string' ? value : JSON.stringify(value))
  return readPreferences()
}

// The defaults serve as the measure for the rest: unreadable storage has to give them back whole,
// and a changed flag has to survive being written and read.
test('a new browser shows everything, with the time that is left in large figures', () => {
  const usual = readPreferences()
  expect(usual).toMatchObject({
    view: 'monitor',
    primary: 'remaining',
    secondary: 'elapsed',
    spectrumVisible: true,
    meters: true,
    displayScale: 100,
  })
  expect(stored('{ broken')).toEqual(usual)
  keepPreferences({ ...usual, precise: true })
  expect(readPreferences()).toEqual({ ...usual, precise: true })
})

// Each row holds what storage may contain and the fields it must turn into. Only the named fields
// are compared, so a row says nothing of the others.
test.each([
  {
    what: 'the layout of older versions',
    value: { layout: 'stage' },
    becomes: { secondary: 'hidden', spectrumVisible: false },
  },
  {
    what: 'its second clock',
    value: { layout: 'dual', primary: 'elapsed' },
    becomes: { secondary: 'remaining' },
  },
  {
    what: 'unknown choices',
    value: { theme: 'pink', primary: 1 },
    becomes: { theme: 'auto', primary: 'remaining' },
  },
  {
    what: 'flags that are none',
    value: { meters: 'yes', precise: 1 },
    becomes: { meters: false, precise: false },
  },
  {
    what: 'sizes between the steps',
    value: { displayScale: 123, programFont: 99 },
    becomes: { displayScale: 125, programFont: 48 },
  },
  { what: 'a shift too far', value: { compensation: 5000 }, becomes: { compensation: 1000 } },
])('$what can be read still', ({ value, becomes }) => {
  expect(stored(value)).toMatchObject(becomes)
})

test('an answer without a frame, or without sheets of the same show, leaves what is there', () => {
  // The cast allows replies with just the fields that merging needs here. The clock stands at 5000
  // and the frame is 20 ms old, which makes it captured at 4980.
  const reply = (snapshot: object | null) =>
    ({ snapshot, serverNow: 5000, snapshotAgeMs: 20 }) as MonitorReply
  const sheet = { id: 'a', kind: 'program' }
  const first = mergeFrame(null, reply({ position: 1, programProjectId: 'evening', programs: [sheet] }))
  expect(first).toMatchObject({ capturedAt: 4980, programs: [sheet] })
  // The very same object is expected, not an equal copy.
  expect(mergeFrame(first, reply(null))).toBe(first)
  // Missing sheets are taken over while the project id stays the same; with another id the list
  // becomes empty, so no sheets of the former show remain.
  expect(mergeFrame(first, reply({ position: 2, programProjectId: 'evening' }))!.programs).toEqual([sheet])
  expect(mergeFrame(first, reply({ position: 2, programProjectId: 'rehearsal' }))!.programs).toEqual([])
})

// The tablet shows the growth: 820 / 390 is about 2.10 and 1110 / 560 about 1.98. The smaller
// factor counts, so 76 becomes 150.64, cut to 150.6. The low phone is under the limit of 650 and
// starts from 64, with a factor that doesn't fall below 1.
test.each([
  { what: 'a phone held upright', surface: [390, 770], isAlone: false, size: 76 },
  { what: 'a low one', surface: [360, 570], isAlone: false, size: 64 },
  { what: 'a tablet, which is read from further off', surface: [820, 1110], isAlone: false, size: 150.6 },
  { what: 'a phone on its side', surface: [844, 326], isAlone: false, size: 160 },
  { what: 'a clock that stands alone', surface: [820, 1110], isAlone: true, size: 230 },
])('on $what the main clock has at most $size px', ({ surface: [width, height], isAlone, size }) => {
  // A box of 2000 × 2000 is too large to limit anything, so the surface alone decides the first
  // result.
  const room = { surface: { width: width!, height: height! }, isAlone, width: 2000, height: 2000, units: 6 }
  expect(clockSize('primary', room)).toBe(size)
  // Never more than its own box holds.
  expect(clockSize('primary', { ...room, width: 180, units: 6 })).toBe(47.4)
  // The height of the box is a limit of its own, whatever the surface would allow.
  expect(clockSize('primary', { ...room, height: 40 })).toBe(40)
})

// The columns are the scale asked for, the width and height of the window, and the scale expected.
// Between the first two rows only the width changes, from 1440 to 900, and the result falls from
// 1.5 to 1.25.
test.each([
  [1.5, 1440, 700, 1.5],
  [1.5, 900, 700, 1.25],
  [2, 1440, 600, 1],
  [1.5, 390, 844, 1],
])('at %d the bar of a window of %d × %d grows to %d', (scale, width, height, grown) => {
  expect(chromeScale(scale, width, height)).toBe(grown)
})

// At a pinch of 2, a visible height of 422 still stands for 422 × 2 = 844, the whole window. At
// scale 1 the missing 344 px are really covered. Without a visual viewport the window's height is
// taken.
test('a keyboard makes the page lower, a pinch doesn’t', () => {
  expect(viewportHeight({ height: 422, scale: 2 }, 844)).toBe(844)
  expect(viewportHeight({ height: 500, scale: 1 }, 844)).toBe(500)
  expect(viewportHeight(null, 844)).toBe(844)
})
