import { type PointerEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import type { Stop } from '#shared/scope'
import { type Box, clampToWindow } from '../controls/surfaces/clamp-to-window'
import { ATTRIBUTE, byClass, CLASS } from '../marks'
import { avoidMacWindowButtons, protectFloatingCaption } from './floating-caption'

interface Position {
  x: number
  y: number
}

interface Grab {
  pointerId: number
  /** From the panel's top left corner to the pointer. */
  dx: number
  dy: number
  width: number
  height: number
}

/** Where a panel opens that has never been moved: off the right edge, under the header. */
const FIRST_PLACE = { right: 18, top: 68 }
const SMALLEST_PAGE = 64

type Kept<T> = RefObject<T | null>

function place(panel: HTMLElement, position: Kept<Position>, { x, y, width, height }: Box) {
  const inside = clampToWindow({ x, y, width, height }, { width: innerWidth, height: innerHeight })
  const free = avoidMacWindowButtons(inside.x, inside.y, width, height)
  position.current = free
  panel.style.left = `${free.x}px`
  panel.style.top = `${free.y}px`
}

/** Keeps an open panel inside the window, out of the caption, and in front once it is touched. */
function tend(panel: HTMLElement, position: Kept<Position>, grab: Kept<Grab>): Stop {
  function settle() {
    const { width, height } = panel.getBoundingClientRect()
    if (!width || !height || innerWidth < SMALLEST_PAGE || innerHeight < SMALLEST_PAGE) return
    const first = { x: innerWidth - width - FIRST_PLACE.right, y: FIRST_PLACE.top }
    place(panel, position, { ...(position.current ?? first), width, height })
    if (grab.current) Object.assign(grab.current, { width, height })
  }
  const toFront = () => bringToFront(panel)

  settle()
  const sizes = new ResizeObserver(settle)
  sizes.observe(panel)
  window.addEventListener('resize', settle)
  const unprotect = protectFloatingCaption(panel)
  toFront()
  panel.addEventListener('pointerdown', toFront, true)
  panel.addEventListener('focusin', toFront)
  return () => {
    sizes.disconnect()
    window.removeEventListener('resize', settle)
    unprotect?.()
    panel.removeEventListener('pointerdown', toFront, true)
    panel.removeEventListener('focusin', toFront)
    panel.removeAttribute(ATTRIBUTE.foregroundTool)
  }
}

/**
 * Lets a floating panel be moved by its title bar, to which the answered handlers belong. The move writes
 * to the element and draws nothing again. `position` is the caller's: kept longer than the panel, it
 * reopens where it was left.
 */
export function useFloatingPanelDrag(panel: Kept<HTMLElement>, position: Kept<Position>) {
  const grab = useRef<Grab | null>(null)

  useLayoutEffect(() => {
    if (panel.current) return tend(panel.current, position, grab)
  }, [panel, position])

  const end = (event: PointerEvent) => {
    if (event.pointerId === grab.current?.pointerId) grab.current = null
  }

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      const element = panel.current
      if (!element || !event.isPrimary || event.button !== 0) return
      if ((event.target as Element).closest('button')) return
      event.preventDefault()
      const { left, top, width, height } = element.getBoundingClientRect()
      try {
        event.currentTarget.setPointerCapture(event.pointerId)
      } catch {
        return
      }
      const { pointerId, clientX, clientY } = event
      grab.current = { pointerId, dx: clientX - left, dy: clientY - top, width, height }
    },
    onPointerMove(event: PointerEvent) {
      const held = grab.current
      if (!panel.current || held?.pointerId !== event.pointerId) return
      place(panel.current, position, {
        ...held,
        x: event.clientX - held.dx,
        y: event.clientY - held.dy,
      })
    },
    onPointerUp: end,
    onPointerCancel: end,
    onLostPointerCapture: end,
  }
}

/** Marks the tool that was touched last; styles draw it above the others. */
function bringToFront(panel: HTMLElement) {
  if (panel.hasAttribute(ATTRIBUTE.foregroundTool)) return
  const shell = panel.closest(byClass(CLASS.shell))
  shell?.querySelector(`[${ATTRIBUTE.foregroundTool}]`)?.removeAttribute(ATTRIBUTE.foregroundTool)
  panel.setAttribute(ATTRIBUTE.foregroundTool, '')
}
