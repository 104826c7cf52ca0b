import { expect, it } from 'vitest'
import type { Track } from '#shared/show/records'
import type { Deck } from './deck'
import { passEnd } from './pass'

const FOREVER = Number.POSITIVE_INFINITY
/** The server repeats the file from 10 to 14 s. */
const REPEATED = { first: 480_000, end: 672_000, sampleRate: 48_000, start: 10 }
const CERTAIN = { certain: true, turn: 2.004, cancel() {} }

it.each<[string, Partial<Track>, object, number, string]>([
  ['a card to the end of its file', { cueOut: 0 }, {}, 48, 'runs out'],
  ['a card to its out point', {}, {}, 2, 'is cut off'],
  ['a faster one', { playbackRate: 2, preservePitch: false }, {}, 1, 'is cut off'],
  ['a loop of the file itself', { loop: true }, {}, 2, 'turns back'],
  ['a repeated range', { loop: true }, { range: REPEATED, lastPass: FOREVER }, 2, 'runs on'],
  ['one with an earlier out point now', { loop: true, cueOut: 13 }, { range: REPEATED }, 1, 'turns back'],
  [
    'one with a later out point now',
    { loop: true, cueOut: 20 },
    { range: REPEATED, lastPass: FOREVER },
    2,
    'runs on',
  ],
  ['its last pass', {}, { range: REPEATED }, 2, 'is cut off'],
  ['the last pass but one', {}, { range: REPEATED, lastPass: 4 }, 2, 'runs on'],
  ['a pass too many', {}, { range: REPEATED, lastPass: 2 }, 0, 'is cut off'],
  [
    'a turn to another decoder',
    { loop: true, cueOut: 11 },
    { exchange: CERTAIN, lastPass: FOREVER },
    2,
    'runs on',
  ],
  ['the same with the loop switched off', { cueOut: 0 }, { exchange: CERTAIN }, 2, 'is cut off'],
  [
    'a range too short to hear',
    { loop: true, cueOut: 10 },
    { range: REPEATED, lastPass: FOREVER },
    0,
    'is cut off',
  ],
])('%s', (_, card, { range = null, ...more }: { range?: typeof REPEATED | null }, left, sound) => {
  const deck = {
    decoder: { range },
    position: 12,
    pass: 3,
    lastPass: 3,
    envelope: { context: { currentTime: 0 } },
  }
  const track = { duration: 60, cueIn: 10, cueOut: 14, loop: false, ...card } as Track
  const end = passEnd({ ...deck, ...more } as unknown as Deck, track)
  expect([end.left, end.sound]).toEqual([expect.closeTo(left, 6), sound])
})
