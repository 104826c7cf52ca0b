import { type RefObject, useLayoutEffect } from 'react'
import { type Beside, clampToWindow, placeBeside } from './clamp-to-window'

/** Beside an element, or at a point of the window, such as that of a right click. */
export type Place = RefObject<HTMLElement | null> | { x: number; y: number }

/** Puts a floating surface (`position: fixed`) at its place before it is painted, wholly inside the window. */
export function usePlacement(
  surface: RefObject<HTMLElement | null>,
  place: Place,
  { gap, end }: Beside = {},
): void {
  useLayoutEffect(() => {
    const element = surface.current
    const view = element?.ownerDocument.defaultView
    if (!element || !view) return
    const put = () => {
      const size = { width: element.offsetWidth, height: element.offsetHeight }
      const window = { width: view.innerWidth, height: view.innerHeight }
      const anchor = 'current' in place ? place.current?.getBoundingClientRect() : null
      const { x, y } = anchor
        ? placeBeside(anchor, size, window, { gap, end })
        : clampToWindow({ x: 0, y: 0, ...place, ...size }, window)
      element.style.left = `${x}px`
      element.style.top = `${y}px`
    }
    put()
    view.addEventListener('resize', put)
    return () => view.removeEventListener('resize', put)
  }, [surface, place, gap, end])
}
