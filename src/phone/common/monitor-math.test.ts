import { expect, test } from 'vitest'
import { activeNotice, clockParts, displayClocks, displayPosition, SyncClock } from './monitor-math'

const playing = { position: 10, inPoint: 5, outPoint: 100, rate: 2, isPlaying: true }

test.each([
  { what: 'it runs on at the speed of the card', frame: playing, age: 500, at: 11 },
  { what: 'not for longer than two seconds', frame: playing, age: 60_000, at: 14 },
  { what: 'and never past the out point', frame: { ...playing, position: 99 }, age: 1000, at: 100 },
  { what: 'a compensation shows it earlier', frame: playing, age: 0, by: 300, at: 10.6 },
  { what: 'but not while it rests', frame: { ...playing, isPlaying: false }, age: 500, by: 300, at: 10 },
  {
    what: 'a frame without a position stands at its start',
    frame: { ...playing, position: Number.NaN },
    age: 0,
    at: 5,
  },
])('the playhead between two frames: $what', ({ frame, age, by, at }) => {
  expect(displayPosition(frame, age, by)).toBeCloseTo(at)
})

test('clocks count the seconds of the listener', () => {
  expect(displayClocks(playing, 15)).toEqual({ elapsed: 5, remaining: 42.5 })
})

test.each([
  { of: [65.4], reads: '01:05' },
  { of: [65.4, false, true], reads: '−01:06' },
  // A card that ends at 16.1 and began at 1.1 doesn't have a 16th second.
  { of: [16.1 - 1.1, false, true], reads: '−00:15' },
  { of: [65.4321, true], reads: '01:05.432' },
  { of: [0.2, true, true], reads: '−00:00.200' },
  { of: [3725], reads: '1:02:05' },
  { of: [Number.NaN], reads: '00:00' },
] as { of: Parameters<typeof clockParts>; reads: string }[])('$of reads $reads', ({ of, reads }) => {
  const { whole, fraction } = clockParts(...of)
  expect(whole + fraction).toBe(reads)
})

test('a notice ends by the clock of the computer, however old the frame is that brought it', () => {
  const notice = { id: 'n', text: 'Stand by', sentAt: 1000, expiresAt: 61_000 }
  expect(activeNotice({ notice, sampledAt: 50_000 }, 10_999)).toMatchObject({ id: 'n' })
  expect(activeNotice({ notice, sampledAt: 50_000 }, 11_000)).toBeNull()
  expect(activeNotice({ notice: { ...notice, expiresAt: null }, sampledAt: Number.NaN })).toMatchObject({
    id: 'n',
  })
})

test('only the quickest answers tell the time of the computer', () => {
  const clock = new SyncClock()
  const answer = (roundTrip: number, offset: number) =>
    clock.observe(offset + 500 + roundTrip / 2, 500, 500 + roundTrip)
  answer(40, 1000)
  expect(clock.now(0)).toBe(1000)
  answer(20, 1010)
  answer(30, 1004)
  answer(900, 5000)
  expect(clock.now(0)).toBe(1004)
  expect(answer(4001, 0)).toBe(false)
  expect(clock.observe(Number.NaN, 0, 1)).toBe(false)
  clock.reset()
  expect(clock.now(7)).toBe(7)
})
