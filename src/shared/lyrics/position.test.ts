import { describe, expect, it } from 'vitest'
import { lyrics } from '../testing/lyrics'
import { lyricDisplayPosition, lyricLineIndex, lyricWordIndex, normalizeLyricTrimMs } from './position'

const words = [
  { time: 10.5, text: 'Hel' },
  { time: 11, text: 'lo' },
]
const song = lyrics('song', {
  lines: [
    { time: 10, text: 'Hello', words },
    { time: 20, text: 'again' },
  ],
})

it.each([
  [9.9, -1, -1],
  [10, 0, -1],
  [10.5 - 1e-9, 0, 0],
  [19.9, 0, 1],
  [20, 1, -1],
  [1000, 1, -1],
  [Number.NaN, -1, -1],
])('at %d s the line is %d and the word %d', (position, line, word) => {
  expect([lyricLineIndex(song, position), lyricWordIndex(song, position)]).toEqual([line, word])
  const late = { ...song, offsetMs: 1000 }
  expect(lyricWordIndex(late, position + 1, line)).toBe(word)
})

it('a word that is over is not found in its line', () => {
  expect(lyricWordIndex(song, 20, 0)).toBe(-1)
  expect(lyricWordIndex(undefined, 20)).toBe(-1)
})

describe('a display', () => {
  it.each([
    [149, 100],
    [150, 200],
    [-150, -100],
    [-151, -200],
    [5000, 3000],
    [-20, 0],
    ['100', 0],
  ])('trimmed by %s ms keeps %d', (given, kept) => {
    expect(normalizeLyricTrimMs(given)).toBe(kept)
  })

  it('looks half a second ahead, as the ears count it', () => {
    expect(lyricDisplayPosition(10)).toBe(10.5)
    expect(lyricDisplayPosition(10, 500)).toBe(10)
    expect(lyricDisplayPosition(10, 0, 2)).toBe(11)
    expect(lyricDisplayPosition(Number.POSITIVE_INFINITY)).toBeNaN()
  })
})
