/** What a gesture needs to know of a finger. */
export type Touch = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY' | 'isPrimary' | 'button'>

/**
 * One finger's movement. Each step answers whether it belonged to the gesture. A second finger ends it: nobody
 * steers a show with two.
 */
export interface Gesture {
  readonly active: boolean
  down(touch: Touch): boolean
  move(touch: Touch): boolean
  up(touch: Touch): boolean
  cancel(): void
}

/** Less is the tremble of a tap. */
const MOVED = 4

/** Gives an element's touches to a gesture. The browser itself neither scrolls, zooms nor selects there. */
export function bindGesture(element: HTMLElement, gesture: Gesture): void {
  const release = ({ pointerId }: PointerEvent) => {
    try {
      element.releasePointerCapture(pointerId)
    } catch {
      // It was not captured, or the finger is gone.
    }
  }
  let start = { clientX: 0, clientY: 0 }
  element.addEventListener('pointerdown', (event) => {
    start = event
    if (!gesture.down(event)) return release(event)
    event.preventDefault()
    try {
      element.setPointerCapture(event.pointerId)
    } catch {
      // Without capture the finger is followed for as long as it stays on the element.
    }
  })
  element.addEventListener('pointermove', (event) => {
    if (gesture.move(event)) event.preventDefault()
  })
  // Else a quick drag counts as the swing of a list, and the next tap anywhere is lost: it only stops that swing.
  element.addEventListener(
    'touchmove',
    (event) => {
      const { clientX, clientY } = event.targetTouches[0]!
      const hasMoved = Math.hypot(clientX - start.clientX, clientY - start.clientY) >= MOVED
      if (hasMoved && event.cancelable) event.preventDefault()
    },
    { passive: false },
  )
  element.addEventListener('pointerup', (event) => {
    if (gesture.up(event)) release(event)
  })
  // A capture is lost after each release, too; by then the gesture has ended.
  for (const end of ['pointercancel', 'lostpointercapture'])
    element.addEventListener(end, () => gesture.cancel())
  element.addEventListener('contextmenu', (event) => event.preventDefault())
  window.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (gesture.active && !element.contains(target as Node)) gesture.cancel()
    },
    true,
  )
  document.addEventListener('visibilitychange', () => document.hidden && gesture.cancel())
  for (const end of ['pagehide', 'resize']) window.addEventListener(end, () => gesture.cancel())
}
