import { type PointerEvent, type RefObject, useLayoutEffect, useRef } from 'react'
import type { Stop } from '#shared/scope'
import { type Box, clampToWindow, type Extent, WINDOW_MARGIN } from '../controls/surfaces/clamp-to-window'
import { ATTRIBUTE } from '../marks'
import { avoidMacWindowButtons, protectFloatingCaption } from './floating-caption'
import { footOf, transport, transportFoot, windowScale } from './measures'

export interface Position {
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

type Limit = (panel: Box, page: Extent) => Position

/** Where a panel may stand, for one that doesn't open below the transport. */
export interface PanelBounds {
  /** Where it opens when it has never been moved. */
  first: (size: Extent, page: Extent) => Position
  /** While a hand holds it. */
  dragged: Limit
  /** When it opens, and when the window gets another size. */
  settled: Limit
  /** What stays in sight above it: the panel grows no higher than the room below. */
  roof?: () => Element | null
  /** It settles anew when this gets another size, as it does with the window. */
  neighbour?: () => Element | null
}

interface DragOptions {
  bounds?: PanelBounds
  /** In place of the mark that puts a tool before the others. */
  raise?: (panel: HTMLElement) => void
  /** The hand has let go. */
  onDrop?: (event: PointerEvent) => void
}

const SMALLEST_PAGE = 64

/** Only a hand moves a panel over the clock, or over pause, stop and next. */
const BELOW_TRANSPORT: PanelBounds = {
  // The library's buttons stay free, too, where that leaves it enough height, and so does the foot of the window.
  first({ width, height }, page) {
    const scale = windowScale()
    const aboveFoot = page.height - 40 * scale - WINDOW_MARGIN - height
    return { x: page.width - width - 18, y: Math.min(336 * scale, page.height - 480 * scale, aboveFoot) }
  },
  dragged: clampToWindow,
  settled(panel, page) {
    const { x, y } = clampToWindow(panel, page)
    return { x, y: Math.max(y, transportFoot() + WINDOW_MARGIN) }
  },
  roof: transport,
}

type Kept<T> = RefObject<T | null>

const page = (): Extent => ({ width: innerWidth, height: innerHeight })

function place(panel: HTMLElement, box: Box, limit: Limit): Position {
  const inside = limit(box, page())
  const free = avoidMacWindowButtons(inside.x, inside.y, box.width, box.height)
  panel.style.left = `${free.x}px`
  panel.style.top = `${free.y}px`
  // For styles that let it end above the window's lower edge.
  panel.style.setProperty('--top', `${free.y}px`)
  return free
}

interface Tended {
  position: Kept<Position>
  grab: Kept<Grab>
  bounds: PanelBounds
  raise: DragOptions['raise']
}

/** Keeps an open panel in its bounds, out of the caption, and in front once it is touched. */
function tend(panel: HTMLElement, { position, grab, bounds, raise }: Tended): Stop {
  const roof = bounds.roof?.() ?? null

  function settle(limit: Limit) {
    if (roof) panel.style.maxHeight = `${innerHeight - footOf(roof) - 2 * WINDOW_MARGIN}px`
    const { width, height } = panel.getBoundingClientRect()
    if (!width || !height || innerWidth < SMALLEST_PAGE || innerHeight < SMALLEST_PAGE) return
    const moved = position.current
    const at = moved ?? bounds.first({ width, height }, page())
    place(panel, { ...at, width, height }, moved ? limit : bounds.settled)
    if (grab.current) Object.assign(grab.current, { width, height })
  }
  const roomChanged = () => settle(bounds.settled)
  const toFront = () => (raise ?? bringToFront)(panel)

  settle(bounds.settled)
  const sizes = new ResizeObserver(() => settle(bounds.dragged))
  sizes.observe(panel)
  const room = new ResizeObserver(roomChanged)
  for (const element of [roof, bounds.neighbour?.()]) if (element) room.observe(element)
  window.addEventListener('resize', roomChanged)
  const unprotect = protectFloatingCaption(panel)
  if (!raise) bringToFront(panel)
  panel.addEventListener('pointerdown', toFront, true)
  panel.addEventListener('focusin', toFront)
  return () => {
    sizes.disconnect()
    room.disconnect()
    window.removeEventListener('resize', roomChanged)
    unprotect?.()
    panel.removeEventListener('pointerdown', toFront, true)
    panel.removeEventListener('focusin', toFront)
    panel.removeAttribute(ATTRIBUTE.foregroundTool)
  }
}

/**
 * Lets a floating panel be moved by its title bar, to which the answered handlers belong. The move writes
 * to the element and draws nothing again. `position` is where a hand has put it, and the caller's: kept longer than the
 * panel, it reopens there.
 */
export function useFloatingPanelDrag(
  panel: Kept<HTMLElement>,
  position: Kept<Position>,
  { bounds = BELOW_TRANSPORT, raise, onDrop }: DragOptions = {},
) {
  const grab = useRef<Grab | null>(null)

  useLayoutEffect(() => {
    if (panel.current) return tend(panel.current, { position, grab, bounds, raise })
  }, [panel, position, bounds, raise])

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
      const box = { ...held, x: event.clientX - held.dx, y: event.clientY - held.dy }
      position.current = place(panel.current, box, bounds.dragged)
    },
    onPointerUp(event: PointerEvent) {
      if (event.pointerId !== grab.current?.pointerId) return
      grab.current = null
      onDrop?.(event)
    },
    onPointerCancel: end,
    onLostPointerCapture: end,
  }
}

/** Marks the tool that was touched last; styles draw it above the others. */
export function bringToFront(panel: HTMLElement) {
  if (panel.hasAttribute(ATTRIBUTE.foregroundTool)) return
  const before = panel.ownerDocument.querySelector(`[${ATTRIBUTE.foregroundTool}]`)
  before?.removeAttribute(ATTRIBUTE.foregroundTool)
  panel.setAttribute(ATTRIBUTE.foregroundTool, '')
}
