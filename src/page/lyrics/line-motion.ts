import type { LineMotion, LinePlacement } from '#shared/lyrics/line-motion'
import { clamp } from '#shared/values'

const MAX_MS = 500
const MIN_MS = 75
const EASING = 'cubic-bezier(0.32, 0.12, 0.28, 1)'

interface Tick {
  readonly position: number
  readonly at: number
}

/** True while the music simply went on since the last tick: no seek, loop, pause or display that slept. */
function isSteady(last: Tick, next: Tick, rate: number): boolean {
  const seconds = (next.at - last.at) / 1000
  const advance = next.position - last.position
  return (
    seconds >= 0 &&
    seconds < 0.55 &&
    advance >= -0.015 &&
    advance <= Math.max(0.13, seconds * (rate || 1) + 0.12)
  )
}

const centreOf = ({ offsetTop, offsetHeight }: HTMLElement) => offsetTop + offsetHeight / 2

type Rows = readonly [HTMLElement, HTMLElement, HTMLElement]
/** Of the letters in each row, in px. */
type Sizes = readonly [number, number, number]

/** How much larger a text was than it is. */
const growth = (was: number, is: number) => clamp(was / Math.max(1, is) || 1, 0.45, 2.25)

/** The line that leaves, drawn over the upper row. */
function makeGhost(text: string, row: HTMLElement, look: CSSStyleDeclaration, size: number): HTMLElement {
  const ghost = row.ownerDocument.createElement('div')
  ghost.textContent = text
  ghost.ariaHidden = 'true'
  Object.assign(ghost.style, {
    position: 'absolute',
    top: `${row.offsetTop}px`,
    left: `${row.offsetLeft}px`,
    width: `${row.offsetWidth}px`,
    height: `${row.offsetHeight}px`,
    lineHeight: `${row.offsetHeight}px`,
    overflow: 'hidden',
    textAlign: 'center',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    pointerEvents: 'none',
    fontFamily: look.fontFamily,
    fontSize: `${size}px`,
    fontWeight: look.fontWeight,
    letterSpacing: look.letterSpacing,
    color: look.color,
  })
  return ghost
}

/**
 * The motion of one display, whose three rows stand in `host`. Phones load this file as a script of its own, and
 * a display may stand in another window than the page: everything here is taken from the element.
 */
export function createLineMotion(host: HTMLElement): LineMotion<HTMLElement> {
  const { ownerDocument } = host
  const view = ownerDocument.defaultView
  const stillness = view?.matchMedia?.('(prefers-reduced-motion: reduce)')
  let running: Animation[] = []
  let ghost: HTMLElement | undefined
  let last: Tick = { position: Number.NaN, at: Number.NEGATIVE_INFINITY }
  let steady = false
  let placed: LinePlacement | undefined
  /** Each line has a size of its own, which it takes along into the next row. */
  let sizes: Sizes = [0, 0, 0]

  function cancel(): void {
    ghost?.remove()
    ghost = undefined
    for (const animation of running) {
      animation.onfinish = null
      animation.cancel()
    }
    running = []
  }
  const stopWhenStill = () => {
    if (stillness?.matches) cancel()
  }
  stillness?.addEventListener('change', stopWhenStill)

  const lookOf = (row: HTMLElement) => view?.getComputedStyle(row.firstElementChild ?? row)
  const sizeOf = (row: HTMLElement) => Number.parseFloat(lookOf(row)?.fontSize ?? '')

  function glide(rows: Rows, leaving: string, lengthMs: number, before: Sizes) {
    const [upper, current, lower] = rows
    const first = centreOf(current) - centreOf(upper)
    const second = centreOf(lower) - centreOf(current)
    const upperText = lookOf(upper)
    if (!view || !upperText || first < 1 || second < 1) return
    const upperOpacity = view.getComputedStyle(upper).opacity
    const lowerOpacity = view.getComputedStyle(lower).opacity
    const timing = { duration: Math.min(MAX_MS, lengthMs), easing: EASING }
    // A row ends as it is laid out, since its last keyframe is left to the browser.
    const arrive = (row: HTMLElement, distance: number, scale: number, opacity: string) =>
      row.animate([{ offset: 0, transform: `translateY(${distance}px) scale(${scale})`, opacity }], timing)

    if (leaving !== '') {
      const left = makeGhost(leaving, upper, upperText, before[0])
      ghost = left
      host.append(left)
      const leave = left.animate(
        [
          { transform: 'none', opacity: upperOpacity },
          { transform: `translateY(${-first}px)`, opacity: 0 },
        ],
        { ...timing, fill: 'forwards' },
      )
      leave.onfinish = () => {
        left.remove()
        if (ghost === left) ghost = undefined
      }
      running.push(leave)
    }
    running.push(
      arrive(upper, first, growth(before[1], sizes[0]), '1'),
      arrive(current, second, growth(before[2], sizes[1]), lowerOpacity),
      arrive(lower, second, 1, '0'),
    )
  }

  return {
    sample(position, rate, playing) {
      const tick = { position, at: view?.performance?.now() ?? 0 }
      steady = playing && isSteady(last, tick, rate)
      last = tick
      if (!steady) cancel()
    },
    place(rows, placement) {
      const [before, sizesBefore] = [placed, sizes]
      placed = placement
      sizes = [sizeOf(rows[0]), sizeOf(rows[1]), sizeOf(rows[2])]
      if (before?.key === placement.key && before.line === placement.line) return
      cancel()
      const isNext =
        before !== undefined &&
        placement.key !== '' &&
        before.key === placement.key &&
        placement.line === before.line + 1
      const isSeen = !ownerDocument.hidden && !stillness?.matches && 'animate' in host
      if (isNext && steady && isSeen && placement.lengthMs >= MIN_MS) {
        glide(rows, before.upperText, placement.lengthMs, sizesBefore)
      }
    },
    destroy() {
      cancel()
      stillness?.removeEventListener('change', stopWhenStill)
      placed = undefined
    },
  }
}
