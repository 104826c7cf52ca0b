import { expect, test } from 'vitest'
import { safeRecordingGain } from './gain'
import { moveTrim } from './trim'

test.each([
  [1.5, -3.7],
  [0.5, 5.9],
  [0, 12],
  [Number.NaN, 12],
])('a take that peaks at %f can be raised by %f dB', (peak, gain) => {
  expect(safeRecordingGain(peak)).toBe(gain)
})

test('the two ends of a take never meet, and the last one lies on its very end', () => {
  const range = { start: 1, end: 2 }
  expect(moveTrim(range, 'start', 5, 3.2).start).toBeCloseTo(1.99)
  expect(moveTrim(range, 'end', 0, 3.2).end).toBeCloseTo(1.01)
  expect(moveTrim(range, 'end', 3.3, 3.2).end).toBe(3.2)
  expect(moveTrim(range, 'start', Number.NaN, 3.2)).toBe(range)
})
