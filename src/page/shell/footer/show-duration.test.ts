import { expect, test } from 'vitest'
import { note, song } from '#shared/testing/cards'
import { durationClock } from '#shared/text/time'
import { summarizeShowDuration } from './show-duration'

test('counts what will be heard, and what lies between it', () => {
  const heard = song('a', { duration: 200, cueIn: 20, playbackRate: 1.25, loop: true })
  const tracks = [
    heard,
    song('b', { duration: 60, cueOut: 90 }),
    song('c'),
    song('backwards', { cueIn: 50, cueOut: 20 }),
    song('to be checked', { status: 'checking', src: undefined }),
    song('damaged', { status: 'error' }),
    song('lost', { src: undefined }),
    note('n'),
  ]
  expect(summarizeShowDuration(tracks, 2.5, 60)).toMatchObject({
    musicSeconds: 144 + 60 + 60 + 60,
    silenceSeconds: 67.5,
    count: 4,
    loopCount: 1,
    skippedCount: 3,
  })
  expect(summarizeShowDuration([heard], 5, Number.NaN, false).totalSeconds).toBe(180)
  expect(summarizeShowDuration([], 5, 60)).toMatchObject({ totalSeconds: 60, gapCount: 0 })
})

test.each([
  [-5, '00:00:00'],
  [Number.NaN, '00:00:00'],
  [0.5, '00:00:01'],
  [3661, '01:01:01'],
  [360000, '100:00:00'],
])('%d s read %s', (seconds, text) => expect(durationClock(seconds)).toBe(text))
