import { Scope, type Stop } from '#shared/scope'
import { clamp } from '#shared/values'
import './marker-link-drag.css'
import { addEscape } from '../../escape'
import { pageBlocks } from '../../keyboard/page-blocks'
import { ATTRIBUTE, MARK } from '../../marks'
import type { MarkerLinkTarget } from '../../player/commands/display'

export interface MarkerLinkDrag {
  /** The frame of the waveform, which took the press. */
  owner: HTMLElement
  /** The marker that was pressed, with its badge in it. */
  marker: HTMLElement
  event: PointerEvent
  sourceId: string
  targets: readonly MarkerLinkTarget[]
  onCommit(targetId: string): void
  /** The gesture has ended, however it did. */
  onFinish(): void
  /** The words beside the pointer, for the card under it or for none. */
  label(title: string | undefined): string
}

/** A press that moved less than this is a click. */
const MIN_TRAVEL = 6
const CLICK_MS = 250
const MARGIN = 8
const HINT = { width: 280, height: 44 }

/** The gesture that links a marker: the modifier of this system, and on macOS Option as well. */
export function isWaveformMarkerLinkGesture(
  event: Pick<PointerEvent, 'button' | 'ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey'>,
  platform: string,
): boolean {
  if (event.button !== 0 || event.ctrlKey || event.shiftKey) return false
  return platform === 'darwin' ? event.altKey || event.metaKey : event.altKey && !event.metaKey
}

/** The card under a point of the window, when it may take the link. */
function markerLinkTargetAt(
  page: Document,
  x: number,
  y: number,
  sourceId: string,
  allowed: ReadonlyMap<string, unknown>,
): HTMLElement | null {
  const card = page.elementFromPoint(x, y)?.closest<HTMLElement>(`[${ATTRIBUTE.trackId}]`)
  const id = card?.getAttribute(ATTRIBUTE.trackId)
  const takes =
    card?.getAttribute(ATTRIBUTE.trackKind) === 'music' && id && id !== sourceId && allowed.has(id)
  return takes ? card : null
}

interface Point {
  x: number
  y: number
}

/** Where the curve leaves the visible part of a marker; nothing when none of it can be seen. */
function anchorOf(marker: HTMLElement, owner: HTMLElement, view: Window): Point | null {
  if (!marker.isConnected || !owner.isConnected) return null
  const line = marker.getBoundingClientRect()
  const badge = (marker.querySelector('b') ?? marker).getBoundingClientRect()
  const frame = owner.getBoundingClientRect()
  const left = Math.max(0, frame.left, Math.min(line.left, badge.left))
  const right = Math.min(view.innerWidth, frame.right, Math.max(line.right, badge.right))
  const top = Math.max(0, frame.top, Math.min(line.top, badge.top))
  const bottom = Math.min(view.innerHeight, frame.bottom, Math.max(line.bottom, badge.bottom))
  if (right <= left || bottom <= top) return null
  return {
    x: clamp(badge.left + badge.width / 2, left, right),
    y: clamp(badge.bottom, top, bottom),
  }
}

/** What the operator sees of the gesture. It takes no pointer, so the card below it is found. */
function createPicture(page: Document) {
  const parts = page.createElement('div')
  parts.innerHTML =
    '<svg class="link-line" aria-hidden="true"><path/><circle r="5"/></svg><div class="link-hint" aria-hidden="true"></div>'
  const [line, hint] = [...parts.children] as [SVGElement, HTMLElement]
  const [path, dot] = [...line.children] as [Element, Element]
  page.body.append(line, hint)
  return {
    draw(from: Point, to: Point, valid: boolean, text: string, view: Window): void {
      const bend = Math.max(32, Math.abs(to.y - from.y) * 0.45)
      path.setAttribute(
        'd',
        `M${from.x} ${from.y}C${from.x} ${from.y + bend} ${to.x} ${to.y - bend} ${to.x} ${to.y}`,
      )
      dot.setAttribute('cx', `${to.x}`)
      dot.setAttribute('cy', `${to.y}`)
      line.dataset.valid = `${valid}`
      hint.textContent = text
      const width = Math.min(HINT.width, view.innerWidth - 2 * MARGIN)
      hint.style.left = `${clamp(to.x + 16, MARGIN, view.innerWidth - width - MARGIN)}px`
      hint.style.top = `${clamp(to.y + 18, MARGIN, view.innerHeight - HINT.height - MARGIN)}px`
    },
    remove() {
      line.remove()
      hint.remove()
    },
  }
}

/** The click that follows the release would select or play the card under the pointer. */
function swallowNextClick(page: Document): void {
  const swallow = (event: MouseEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopImmediatePropagation()
    end()
  }
  const end = () => {
    page.removeEventListener('click', swallow, true)
    clearTimeout(timer)
  }
  const timer = setTimeout(end, CLICK_MS)
  page.addEventListener('click', swallow, true)
}

/** Draws a curve from a marker to the pointer until it is released on a card, or given up. Answers how to give it up. */
export function beginMarkerLinkDrag(drag: MarkerLinkDrag): Stop {
  const { owner, marker, event: press, sourceId } = drag
  const page = owner.ownerDocument
  const view = page.defaultView
  if (!view) return () => {}
  const scope = new Scope()
  const allowed = new Map(drag.targets.map((target) => [target.id, target]))
  const picture = createPicture(page)
  let pointer: Point = { x: press.clientX, y: press.clientY }
  let moved = false
  let candidate: HTMLElement | null = null
  let frame = 0

  const target = () => markerLinkTargetAt(page, pointer.x, pointer.y, sourceId, allowed)
  const idOf = (card: HTMLElement | null) => card?.getAttribute(ATTRIBUTE.trackId) ?? ''

  function light(card: HTMLElement | null): void {
    if (card === candidate) return
    candidate?.removeAttribute(ATTRIBUTE.markerLinkCandidate)
    card?.setAttribute(ATTRIBUTE.markerLinkCandidate, 'true')
    candidate = card
  }

  function draw() {
    frame = 0
    const from = anchorOf(marker, owner, view!)
    if (!from) return cancel()
    light(target())
    const title = allowed.get(idOf(candidate))?.title
    picture.draw(from, pointer, candidate !== null, drag.label(title), view!)
  }

  const drawSoon = () => {
    frame ||= view.requestAnimationFrame(draw)
  }

  function follow(event: PointerEvent): boolean {
    if (event.pointerId !== press.pointerId) return false
    event.preventDefault()
    event.stopPropagation()
    pointer = { x: event.clientX, y: event.clientY }
    moved ||= Math.hypot(pointer.x - press.clientX, pointer.y - press.clientY) >= MIN_TRAVEL
    return true
  }

  function finish(commit: boolean): void {
    if (scope.ended) return
    // Decided before anything is taken away: what was outlined is what is linked.
    const chosen = commit && moved && anchorOf(marker, owner, view!) ? idOf(target()) : ''
    scope.dispose()
    drag.onFinish()
    if (chosen) drag.onCommit(chosen)
  }
  const cancel = () => finish(false)

  const on = <Name extends keyof WindowEventMap>(
    name: Name,
    run: (event: WindowEventMap[Name]) => void,
    source: EventTarget = view,
    capture = true,
  ) => {
    const listener = run as EventListener
    const options = { capture, passive: false }
    source.addEventListener(name, listener, options)
    scope.add(() => source.removeEventListener(name, listener, options))
  }

  // Looks like an open menu to keys and other gestures: they stay out of the way.
  const blocker = page.body.appendChild(page.createElement('i'))
  blocker.hidden = true
  blocker.setAttribute(MARK.escapeDismiss, 'true')
  scope.add(addEscape(page, cancel))
  page.documentElement.setAttribute(ATTRIBUTE.markerLinkDragging, 'true')
  scope.add(() => {
    blocker.remove()
    page.documentElement.removeAttribute(ATTRIBUTE.markerLinkDragging)
    picture.remove()
    light(null)
    view.cancelAnimationFrame(frame)
  })

  on('pointermove', (event) => follow(event) && drawSoon())
  on('pointerup', (event) => {
    if (!follow(event)) return
    swallowNextClick(page)
    finish(event.button === 0)
  })
  on('pointercancel', (event) => event.pointerId === press.pointerId && cancel())
  // Caught on its way down it would also tell of every control that loses the focus.
  on('blur', cancel, view, false)
  on('resize', cancel)
  on('scroll', drawSoon, page)
  on('visibilitychange' as keyof WindowEventMap, () => page.hidden && cancel(), page)
  on('lostpointercapture', cancel, owner)
  const tree = new MutationObserver(() => {
    const { dialog, menu, notice } = pageBlocks(page)
    if (dialog || menu || notice || !marker.isConnected || !owner.isConnected) cancel()
  })
  tree.observe(page.body, { childList: true, subtree: true })
  scope.add(() => tree.disconnect())
  try {
    owner.setPointerCapture(press.pointerId)
    scope.add(() => owner.hasPointerCapture(press.pointerId) && owner.releasePointerCapture(press.pointerId))
  } catch {
    // The listeners of the window follow the pointer all the same.
  }
  draw()
  return cancel
}
