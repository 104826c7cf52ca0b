/*
 * Pins the arithmetic of the waveform's view with worked numbers: zooming and its limits, wheel
 * steps, dragging, and where a time stands on screen. The functions are pure, so each case is only
 * input and expected result.
 */
import { describe, expect, it } from 'vitest'
import {
  advanceWaveformDrag,
  FULL_WAVEFORM,
  scaleWaveformViewport,
  waveformCueRatio,
  waveformWheelFactor,
} from './viewport'

const zoom = ({ start, end }: { start: number; end: number }) => 1 / (end - start)

describe('zooming', () => {
  // In the last row 0.9 lies outside the view, so the span of 0.2 is centred on it: 0.8 to 1.
  it.each([
    [FULL_WAVEFORM, 1.5, 0.5, { start: 1 / 6, end: 5 / 6 }],
    [FULL_WAVEFORM, 2, 0.1, { start: 0.05, end: 0.55 }],
    [{ start: 0.2, end: 0.4 }, 1, 0.9, { start: 0.8, end: 1 }],
  ])('of %o by %f keeps or centres the place %f', (viewport, factor, anchor, expected) => {
    const { start, end } = scaleWaveformViewport(viewport, factor, anchor, 100)
    expect(start).toBeCloseTo(expected.start)
    expect(end).toBeCloseTo(expected.end)
  })

  it('stops where there is nothing more to see', () => {
    const closest = (duration: number) => zoom(scaleWaveformViewport(FULL_WAVEFORM, 1e9, 0.5, duration))
    // The limit is duration / 0.25: 2400 is capped at 1024, 60 s gives 240, and 0.8 is raised to
    // 1.
    expect([600, 60, 0.2].map(closest).map(Math.round)).toEqual([1024, 240, 1])
    expect(scaleWaveformViewport({ start: 0.2, end: 0.4 }, 0.1, 0.3, 100)).toBe(FULL_WAVEFORM)
    expect(scaleWaveformViewport(FULL_WAVEFORM, Number.NaN, 0.3, 100)).toBe(FULL_WAVEFORM)
  })

  it.each([
    [{ deltaX: 0, deltaY: 3, deltaMode: 1 }, 0.825],
    [{ deltaX: 0, deltaY: -1000, deltaMode: 0 }, 2.612],
    [{ deltaX: 50, deltaY: 10, deltaMode: 0 }, 0.819],
    [{ deltaX: 0, deltaY: 0, deltaMode: 0 }, 1],
  ])('takes a turn of the wheel: %o', (wheel, factor) => {
    expect(waveformWheelFactor(wheel)).toBeCloseTo(factor, 3)
  })
})

it('moves a point with the hand, and by at most two seconds on 280 pixels when fine', () => {
  const from = { x: 100, seconds: 20 }
  // 300 s on 600 pixels is 0.5 s per pixel, so 2 pixels add 1 s.
  expect(advanceWaveformDrag(from, 102, 300, 600, false)).toBe(21)
  expect(advanceWaveformDrag(from, 380, 300, 600, true)).toBeCloseTo(22)
  expect(advanceWaveformDrag(from, 108, 60, 6000, true)).toBeCloseTo(20.01)
})

it('never shows a point at an edge beyond which it lies', () => {
  const view = { start: 0.25, end: 0.75 }
  // 24.9 s would stand at -0.002, hence null.
  expect([25, 50, 75, 24.9, 75.1].map((seconds) => waveformCueRatio(seconds, 100, view))).toEqual([
    0,
    0.5,
    1,
    null,
    null,
  ])
})
