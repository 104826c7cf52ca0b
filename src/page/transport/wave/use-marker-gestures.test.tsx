// @vitest-environment jsdom
import { act, useRef } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { testCard } from '../../testing/card'
import type { StageInputs } from './gestures/stage'
import type { StageGestures } from './gestures/stage-gestures'
import { useMarkerGestures } from './use-marker-gestures'

/**
 * Seconds, and through `place` also pixels. Only the marker at 20 has a link below, so the two
 * show a menu refused and a menu opened.
 */
const MARKERS = [10, 20]
const track = testCard('card', { duration: 100 })

let told: string[]
let root: ReturnType<typeof createRoot>

function Stage({ showLocked }: { showLocked: boolean }) {
  const frame = useRef<HTMLDivElement>(null)
  const { press, contextMenu, menu } = useMarkerGestures({
    frame,
    track,
    inputs: { showLocked } as StageInputs,
    markers: MARKERS,
    links: [{ time: 20, targetId: 'target' }],
    targets: [{ id: 'target', title: 'target' }],
    edits: { onRemove: (_, seconds) => told.push(`removed ${seconds}`) },
    platform: 'linux',
    gestures: { takenByMarker() {} } as StageGestures,
    covered: false,
  })
  // Both handlers sit on the capture phase, so they run on the frame before the event reaches the
  // marker or the slider.
  return (
    <div ref={frame} onPointerDownCapture={press} onContextMenuCapture={contextMenu}>
      {MARKERS.map((time) => (
        <i key={time} className="wave-marker" data-marker-time={time}>
          <b />
        </i>
      ))}
      <span role="slider" aria-valuenow={0} tabIndex={0} />
      {menu && <output>{menu.entries.map(({ title }) => title)}</output>}
    </div>
  )
}

const draw = (showLocked = false) => act(() => root.render(<Stage showLocked={showLocked} />))

/** Markers stand at as many pixels as seconds, with their badges on the right. */
function place(this: Element) {
  // The badge inside a marker gets the same box as the marker: time 10 spans 10 to 15. The frame
  // has no `i` around it, so its left is NaN, but only its top and bottom are read.
  const left = Number(this.closest('i')?.dataset.markerTime)
  return { left, right: left + 5, top: 0, bottom: 80 } as DOMRect
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.useFakeTimers()
  told = []
  root = createRoot(document.body.appendChild(document.createElement('div')))
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(place)
  draw()
})
afterEach(() => {
  act(() => root.unmount())
  document.body.innerHTML = ''
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

const send = (type: 'pointerdown' | 'contextmenu', clientX: number, fields = {}, on = 'i') => {
  // A MouseEvent has no `isPrimary`, which the press handler asks for, so it is put on by hand.
  // Height 40 lies inside the mocked 0 to 80.
  const event = new MouseEvent(type, { bubbles: true, cancelable: true, clientX, clientY: 40, ...fields })
  // The event goes to the first match whatever `clientX` says; the marker is found by coordinates,
  // not by target.
  act(() => void document.querySelector(on)!.dispatchEvent(Object.assign(event, { isPrimary: true })))
}
const listed = () => document.querySelector('output')?.textContent

it('removes one marker with one click, also where that arrives twice', () => {
  const control = { ctrlKey: true }
  send('pointerdown', 10, control)
  // Still within 500 ms of the first removal, so it is swallowed even though it points at another
  // marker. The 600 ms below end that window.
  send('contextmenu', 20, control)
  expect(told).toEqual(['removed 10'])
  vi.advanceTimersByTime(600)
  send('contextmenu', 20, control)
  expect(told).toEqual(['removed 10', 'removed 20'])
})

it('leaves a grip that stands on a marker to the hand that moves it finely', () => {
  // The point would hit the marker at 10, but the target is a control, which is checked first.
  send('pointerdown', 10, { ctrlKey: true }, '[role=slider]')
  expect(told).toEqual([])
})

it('lists what a marker starts, and only looks while the show is locked', () => {
  const right = { button: 2 }
  send('contextmenu', 10, right)
  expect(listed()).toBeUndefined()
  send('contextmenu', 20, right)
  expect(listed()).toBe('target')
  // The change of `showLocked` alone closes the open menu.
  draw(true)
  expect(listed()).toBeUndefined()
  send('contextmenu', 20, right)
  send('pointerdown', 20, { ctrlKey: true })
  expect([listed(), told]).toEqual([undefined, []])
})
