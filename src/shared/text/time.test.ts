/*
 * Checks that playback times are cut instead of rounded, that minutes pass 59, and that negative
 * or non-numeric seconds give dashes.
 */
import { expect, it } from 'vitest'
import { formatPlaybackTime, formatTime } from './time'

it.each([
  [-1, '--:--', '--:--.--'],
  [Number.NaN, '--:--', '--:--.--'],
  [0, '00:00', '00:00.00'],
  [1.15, '00:01', '00:01.15'],
  [59.999, '00:59', '00:59.99'],
  [6000, '100:00', '100:00.00'],
])('%d s reads %s, precisely %s', (seconds, short, precise) => {
  expect([formatTime(seconds), formatPlaybackTime(seconds), formatPlaybackTime(seconds, true)]).toEqual([
    short,
    short,
    precise,
  ])
})
