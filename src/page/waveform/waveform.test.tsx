// @vitest-environment jsdom
import { act, createRef } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WaveformProgressHandle } from './played-painter'
import { Waveform, type WaveformProps } from './waveform'

let host: HTMLElement
let root: ReturnType<typeof createRoot>
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The painter's hook creates an observer when it gets a slot. This one does not call back, so
  // the size comes from the hook's own first measurement.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // 500 device pixels wide: five for each unit of the drawing.
  Element.prototype.getBoundingClientRect = () => ({ width: 500 }) as DOMRect
  host = document.body.appendChild(document.createElement('div'))
  root = createRoot(host)
})
afterEach(() => {
  act(() => root.unmount())
  host.remove()
  vi.unstubAllGlobals()
})

const peaks = [0.2, 0.8, 0.4, 0.6]
const draw = (props: WaveformProps) => act(() => root.render(<Waveform peaks={peaks} {...props} />))
const lines = () => [...host.querySelectorAll('.wave-cue')].map((line) => line.getAttribute('d'))
const range = () => {
  const shape = host.querySelector('.wave-range')!
  return [shape.getAttribute('x'), shape.getAttribute('width')].map(Number)
}

it('shows the part of the range that is in view, and a line only where a point is', () => {
  draw({ cueInPercent: 20, cueOutPercent: 10 })
  // An end before the start is raised to the start, which leaves a width of 0.
  expect(range()).toEqual([20, 0])
  // The view is a quarter of the file: 10 lies at -60 and is clamped to 0 without a line, 37.5
  // lies at 50.
  draw({ viewportStart: 0.25, viewportEnd: 0.5, cueInPercent: 10, cueOutPercent: 37.5 })
  expect(range()).toEqual([0, 50])
  expect(lines()).toEqual(['M50 1V39'])
  draw({ viewportStart: 0.25, viewportEnd: 0.5, cueInPercent: 25 })
  expect(lines()).toEqual(['M0 1V39'])
  // A view without length falls back to the whole file, so the default end at 100 gets its line
  // too.
  draw({ viewportStart: 0.5, viewportEnd: 0.5, cueInPercent: 25 })
  expect(lines()).toEqual(['M25 1V39', 'M100 1V39'])
})

it('has an empty line in place of levels that nobody knows', () => {
  draw({ peaks: [] })
  expect(host.querySelector('.wave-empty')).not.toBeNull()
  draw({})
  expect(host.querySelector('.wave-empty')).toBeNull()
})

it('moves the played part by whole pixels while frames arrive, and exactly at the end', () => {
  const slot = createRef<WaveformProgressHandle>()
  const props = { liveProgressRef: slot, liveFrameActive: true }
  draw(props)
  const width = () => Number(host.querySelector('clipPath rect')!.getAttribute('width'))
  const after = (percent: number, exact = false) => {
    slot.current!.setProgress(percent, exact)
    return width()
  }
  expect(after(10)).toBe(10)
  // Each step is compared with the written 10, not with the last call: 0.5 and 0.95 pixels wait,
  // 1.25 pixels are written.
  expect([after(10.1), after(10.19), after(10.25)]).toEqual([10, 10, 10.25])
  expect(after(10.3, true)).toBe(10.3)
  // A step backwards is written even when it is smaller than a pixel.
  expect(after(10.29)).toBe(10.29)
  draw({ ...props, viewportStart: 0.25, viewportEnd: 0.75 })
  // The painter kept 10.29 percent, which lies before the new view and gives 0; 75 percent is the
  // view's right edge.
  expect([width(), after(50), after(75)]).toEqual([0, 50, 100])
  act(() => root.render(null))
  expect(slot.current).toBeNull()
})

it('shows more time in the lens than lies under it, and its own played part', () => {
  const slot = createRef<WaveformProgressHandle>()
  draw({ liveProgressRef: slot, focusRatio: 0.02, focusDuration: 185, focusSeconds: 3.7 })
  const lens = host.querySelector<SVGElement>('.wave-lens')!
  const { start, end } = lens.dataset
  // The lens covers 16 percent of 185 s, 29.6 s, and divided by the zoom of 1.85 that is 16 s.
  expect(Number(end) - Number(start)).toBeCloseTo(16)
  // At the left edge the lens can't be centred: the focus lies 2 units into its 16, a ratio of
  // 0.125.
  expect(Number(start)).toBeCloseTo(3.7 - 0.125 * 16)
  // Four of the 16 seconds are a quarter of the lens, so 4 of its 16 units are played.
  slot.current!.setProgress(((Number(start) + 4) / 185) * 100, true)
  expect(Number(lens.querySelector('clipPath rect')!.getAttribute('width'))).toBeCloseTo(4)
})
