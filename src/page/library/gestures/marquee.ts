import { ATTRIBUTE, byClass, CLASS } from '../../marks'
import { contentOffset, type EntryLayout } from '../board/layout'
import { type MarqueeView, marqueeEdgeScrollTop } from '../board/scroll-geometry'

/** How far a press must move to draw a rectangle. */
const THRESHOLD = 8
const FRAME_MS = 1000 / 60
/** How much of a card's edge belongs to the marquee and not to the card. */
const EDGE_BAND = { grid: 9, list: 3 }

const CARD = `${byClass(CLASS.card)}, ${byClass(CLASS.row)}`
const ADD = '.add-slot, .add-row'
const CONTROL = [
  'button, a, input, textarea, select, label, summary, [contenteditable]',
  '[role="button"], [role="slider"], [role="listbox"], [role="menu"], [role="dialog"]',
  '.menu-select, .pair, .sort',
].join(', ')

/** What the marquee reads and asks for at the moment it needs it. */
export interface MarqueeHost {
  surface(): HTMLElement | null
  viewport(): HTMLElement | null
  rectangle(): HTMLElement | null
  layout(): EntryLayout | null
  isList(): boolean
  /** The card at a display index, if there is one. */
  cardAt(index: number): string | undefined
  selectedIds(): readonly string[]
  select(ids: readonly string[]): void
}

type Press = Pick<
  PointerEvent,
  | 'target'
  | 'pointerId'
  | 'clientX'
  | 'clientY'
  | 'button'
  | 'buttons'
  | 'isPrimary'
  | 'ctrlKey'
  | 'metaKey'
  | 'preventDefault'
>

interface Point {
  readonly x: number
  readonly y: number
}

interface Gesture {
  readonly pointerId: number
  readonly press: Point
  /** The corner that stays: in the content once it is anchored there, in the window before. */
  origin: Point
  anchored: boolean
  /** The pointer has been over the cards: from then on their edges scroll. */
  entered: boolean
  /** The press lay on something whose own click must still work. */
  readonly keepsClick: boolean
  readonly toggles: boolean
  readonly before: readonly string[]
  dragging: boolean
}

/**
 * Selects cards by sweeping a rectangle over them, drawn or not. Rectangle and marks are written by hand, so a
 * sweep draws no view.
 */
export class Marquee {
  readonly #host: MarqueeHost
  #gesture: Gesture | null = null
  #point: Point | null = null
  #frame = 0
  #lastFrame: number | null = null
  /** Where slow scrolling has come between two pixels, on platforms that round. */
  #carry: { position: number; actual: number; direction: number } | null = null
  #swept: ReadonlySet<string> = new Set()
  #swallowsClick = false

  constructor(host: MarqueeHost) {
    this.#host = host
  }

  get dragging(): boolean {
    return this.#gesture?.dragging ?? false
  }

  isSwept(id: string): boolean {
    return this.#swept.has(id)
  }

  press(event: Press): void {
    if (event.button !== 0 || !event.isPrimary) return
    this.reset()
    this.#swallowsClick = false
    const surface = this.#host.surface()
    const viewport = this.#host.viewport()
    const target = event.target as Element
    if (!surface || !viewport || target.closest(`[${ATTRIBUTE.standbyStatus}]`)) return
    const card = target.closest<HTMLElement>(CARD)
    const onAdd = target.closest(ADD) !== null
    const press = { x: event.clientX, y: event.clientY }
    if (card) {
      if (distanceToEdge(card, press) > EDGE_BAND[this.#host.isList() ? 'list' : 'grid']) return
      // Keeps the browser's own drag of the card away; its click still comes, the focus has to be brought.
      event.preventDefault()
      card.focus({ preventScroll: true })
    } else if (!onAdd && target.closest(CONTROL)) {
      return
    }
    const inside = viewport.contains(target)
    const offset = contentOffset(viewport)
    this.#gesture = {
      pointerId: event.pointerId,
      press,
      origin: inside ? { x: press.x + offset.x, y: press.y + offset.y } : press,
      anchored: inside,
      entered: inside,
      keepsClick: card !== null || onAdd,
      toggles: event.ctrlKey || event.metaKey,
      before: this.#host.selectedIds(),
      dragging: false,
    }
    if (!this.#gesture.keepsClick) surface.setPointerCapture(event.pointerId)
  }

  move(event: Press, released = false): void {
    const gesture = this.#gesture
    const surface = this.#host.surface()
    const viewport = this.#host.viewport()
    if (!gesture || !surface || !viewport || event.pointerId !== gesture.pointerId) return
    // Its release was lost.
    if (!released && event.buttons === 0) {
      this.reset()
      return
    }
    const point = { x: event.clientX, y: event.clientY }
    if (!gesture.dragging) {
      if (Math.hypot(point.x - gesture.press.x, point.y - gesture.press.y) < THRESHOLD) return
      gesture.dragging = true
      if (!released && !surface.hasPointerCapture(gesture.pointerId)) {
        surface.setPointerCapture(gesture.pointerId)
      }
      surface.classList.add(CLASS.sweeping)
    }
    event.preventDefault()
    this.#point = point
    gesture.entered ||= contains(viewport.getBoundingClientRect(), point)
    this.queueFrame()
  }

  release(event: Press): void {
    if (!this.#gesture || event.pointerId !== this.#gesture.pointerId) return
    // A flick may cross the threshold only now.
    this.move(event, true)
    const gesture = this.#gesture
    if (!gesture) return
    if (gesture.dragging) this.#draw({ x: event.clientX, y: event.clientY })
    const swept = [...this.#swept]
    this.cancel(event)
    if (gesture.dragging) this.#host.select(gesture.toggles ? toggled(gesture.before, swept) : swept)
    else if (!gesture.keepsClick) this.#host.select([])
  }

  /** The pointer was taken away: the selection stays as it was. */
  cancel(event: Pick<Press, 'pointerId'>): void {
    if (!this.#gesture || event.pointerId !== this.#gesture.pointerId) return
    this.#swallowsClick = this.#gesture.dragging
    this.reset()
  }

  /** Whether this click only ends a sweep. One that a key made never does. */
  swallows(click: Pick<MouseEvent, 'detail'>): boolean {
    const swallowed = this.#swallowsClick && click.detail !== 0
    if (swallowed) this.#swallowsClick = false
    return swallowed
  }

  /** At most one frame is waiting; also called when the viewport scrolls under a resting pointer. */
  queueFrame(): void {
    if (!this.dragging || this.#frame !== 0) return
    this.#frame = requestAnimationFrame((now) => {
      this.#frame = 0
      this.#run(now)
    })
  }

  /** Ends any gesture without a result. */
  reset(): void {
    const surface = this.#host.surface()
    const gesture = this.#gesture
    this.#gesture = null
    this.#point = null
    cancelAnimationFrame(this.#frame)
    this.#frame = 0
    this.#rest()
    this.#mark(new Set())
    const rectangle = this.#host.rectangle()
    if (rectangle) rectangle.hidden = true
    surface?.classList.remove(CLASS.sweeping)
    if (gesture && surface?.hasPointerCapture(gesture.pointerId)) {
      surface.releasePointerCapture(gesture.pointerId)
    }
  }

  #rest(): void {
    this.#lastFrame = null
    this.#carry = null
  }

  #run(now: number): void {
    const gesture = this.#gesture
    const viewport = this.#host.viewport()
    if (!gesture || !this.#point || !viewport) {
      this.#rest()
      return
    }
    const elapsed = this.#lastFrame === null ? FRAME_MS : now - this.#lastFrame
    const before = viewport.scrollTop
    const view = viewOf(viewport, this.#point)
    const direction = gesture.entered ? Math.sign(marqueeEdgeScrollTop(view, 1) - before) : 0
    const carry = this.#carry
    const goesOn = carry?.actual === before && carry.direction === direction
    const from = goesOn ? carry.position : before
    const next = direction === 0 ? before : marqueeEdgeScrollTop({ ...view, scrollTop: from }, elapsed)
    if (next !== before) {
      if (!gesture.anchored) this.#anchor(gesture, viewport)
      viewport.scrollTop = next
    }
    this.#draw(this.#point)
    const moves = elapsed <= 0 || next !== from || viewport.scrollTop !== before
    if (direction === 0 || !moves) {
      this.#rest()
      return
    }
    this.#carry = { position: next, actual: viewport.scrollTop, direction }
    this.#lastFrame = now
    this.queueFrame()
  }

  /** From now on the corner scrolls with the cards. */
  #anchor(gesture: Gesture, viewport: HTMLElement): void {
    const corner = clampInto(viewport.getBoundingClientRect(), gesture.origin)
    const offset = contentOffset(viewport)
    gesture.origin = { x: corner.x + offset.x, y: corner.y + offset.y }
    gesture.anchored = true
  }

  #draw(point: Point): void {
    const gesture = this.#gesture
    const surface = this.#host.surface()
    const viewport = this.#host.viewport()
    if (!gesture || !surface || !viewport) return
    const bounds = surface.getBoundingClientRect()
    const offset = contentOffset(viewport)
    const { x, y } = clampInto(bounds, point)
    const origin = gesture.anchored
      ? { x: gesture.origin.x - offset.x, y: gesture.origin.y - offset.y }
      : gesture.origin
    const left = Math.min(origin.x, x)
    const top = Math.min(origin.y, y)
    const right = Math.max(left + 1, origin.x, x)
    const bottom = Math.max(top + 1, origin.y, y)

    const rectangle = this.#host.rectangle()
    if (rectangle) {
      const from = clampInto(bounds, { x: left, y: top })
      const to = clampInto(bounds, { x: right, y: bottom })
      rectangle.hidden = false
      rectangle.style.left = `${from.x - bounds.left}px`
      rectangle.style.top = `${from.y - bounds.top}px`
      rectangle.style.width = `${to.x - from.x}px`
      rectangle.style.height = `${to.y - from.y}px`
    }

    // A sweep from the head row begins with the first row in view, never with those scrolled off above.
    const visibleFrom = gesture.anchored
      ? { x: Number.NEGATIVE_INFINITY, y: Number.NEGATIVE_INFINITY }
      : { x: viewport.scrollLeft, y: viewport.scrollTop }
    this.#mark(
      this.#cardsIn({
        left: Math.max(visibleFrom.x, left + offset.x),
        top: Math.max(visibleFrom.y, top + offset.y),
        right: right + offset.x,
        bottom: bottom + offset.y,
      }),
    )
  }

  #cardsIn(area: { left: number; top: number; right: number; bottom: number }): ReadonlySet<string> {
    const layout = this.#host.layout()
    const ids = new Set<string>()
    if (!layout || area.right <= area.left || area.bottom <= area.top) return ids
    const { start, end } = layout.between(area.top, area.bottom)
    for (let index = start; index < end; index += 1) {
      const id = this.#host.cardAt(index)
      if (id === undefined) continue
      const box = layout.boxOf(index)
      const touches =
        box.right >= area.left && box.left <= area.right && box.bottom >= area.top && box.top <= area.bottom
      if (touches) ids.add(id)
    }
    return ids
  }

  /** Cards that are drawn later ask for their mark themselves. */
  #mark(ids: ReadonlySet<string>): void {
    if (ids.size === 0 && this.#swept.size === 0) return
    this.#swept = ids
    for (const card of this.#host.viewport()?.querySelectorAll(CARD) ?? []) {
      card.classList.toggle(CLASS.swept, ids.has(card.getAttribute(ATTRIBUTE.trackId) ?? ''))
    }
  }
}

function viewOf(viewport: HTMLElement, { x, y }: Point): MarqueeView {
  const { left, right, top, bottom } = viewport.getBoundingClientRect()
  const { scrollTop, scrollHeight, clientHeight } = viewport
  return { clientX: x, clientY: y, left, right, top, bottom, scrollTop, scrollHeight, clientHeight }
}

function distanceToEdge(card: Element, { x, y }: Point): number {
  const { left, right, top, bottom } = card.getBoundingClientRect()
  return Math.min(...[x - left, x - right, y - top, y - bottom].map(Math.abs))
}

const clampInto = (box: DOMRect, { x, y }: Point): Point => ({
  x: Math.min(box.right, Math.max(box.left, x)),
  y: Math.min(box.bottom, Math.max(box.top, y)),
})

const contains = (box: DOMRect, { x, y }: Point) =>
  x >= box.left && x <= box.right && y >= box.top && y <= box.bottom

function toggled(before: readonly string[], swept: readonly string[]): string[] {
  const inside = new Set(swept)
  const had = new Set(before)
  return [...before.filter((id) => !inside.has(id)), ...swept.filter((id) => !had.has(id))]
}
