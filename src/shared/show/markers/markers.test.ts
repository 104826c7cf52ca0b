/*
 * Tests the repair, adding and removing of waveform markers, and the clamping of in and out
 * points.
 */
import { expect, it } from 'vitest'
import { addWaveformMarker, clampCuePoint, normalizeWaveformMarkers, removeWaveformMarker } from './markers'

// 10.0006 would round up to 10.001, past the end, so the duration itself is stored.
it.each([
  [[1.2344, 1.2341], 10, [1.234]],
  [[3, 1, Number.NaN, -1, 11, '2', 10], 10, [1, 3, 10]],
  [[10.0004], 10.0004, [10]],
  [[10.0006], 10.0006, [10.0006]],
  [[1], 0, []],
  ['1', 10, []],
])('repairs %o on a card of %d s', (markers, duration, result) => {
  expect(normalizeWaveformMarkers(markers, duration)).toEqual(result)
})

// The times run down from 600, so the first 512 end at 89. Sorting comes after the cut.
it('keeps the first 512 markers met, and no new one beyond them', () => {
  const many = Array.from({ length: 600 }, (_, index) => 600 - index)
  const kept = normalizeWaveformMarkers(many, 1000)
  expect([kept.length, kept[0]]).toEqual([512, 89])
  expect(addWaveformMarker(kept, 1, 1000)).toEqual(kept)
})

it('adds and removes a marker at its rounded time', () => {
  expect(addWaveformMarker([5], -3, 20)).toEqual([0, 5])
  expect(addWaveformMarker([5], 25, 20)).toEqual([5, 20])
  expect(removeWaveformMarker([4, 5], 4.0004, 20)).toEqual([5])
  expect(removeWaveformMarker([4, 5], 4.002, 20)).toEqual([4, 5])
  expect(removeWaveformMarker([20], 25, 20)).toEqual([20])
})

// The shortest range is a fiftieth of the duration, held between 0.1 and 1 s but never longer than
// the card: 20 s gives 0.4, hence 19.6.
it.each([
  [3, 'in', 9, 2.9],
  [20, 'in', 99, 19.6],
  [200, 'out', 0, 1],
  [0.05, 'in', 0.04, 0],
  [20, 'out', 25, 20],
  [20, 'out', Number.NaN, 20],
  [0, 'out', 5, 0],
] as const)('on %d s, an "%s" point at %d is stored as %d', (duration, kind, proposed, stored) => {
  expect(clampCuePoint({ duration, cueIn: 0, cueOut: 0 }, kind, proposed)).toBeCloseTo(stored, 9)
})
