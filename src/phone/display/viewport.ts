import { find, setFlag } from '../common/dom'
import type { DisplayPage } from './page'

/** A phone tells its new form a moment after it has been turned, or its keyboard has gone. */
const SETTLED_MS = 300

/** A pinch makes the visible part smaller and the page no lower; a keyboard does make it lower. */
export function viewportHeight(
  visual: { height: number; scale: number } | null | undefined,
  inner: number,
): number {
  const height = (visual?.height ?? 0) * (visual?.scale ?? 0)
  return Math.max(1, Math.round(height > 0 ? height : inner))
}

/** Words go where the surface is lower than this, in px, and figures last. */
const LOW = 540
const TINY = 240
/** Here a notice has no room for its caption: its words are what counts. */
const SHORT = 600
const isTiny = (width: number, height: number) => Math.min(width, height) <= TINY

/** What may be scrolled or dragged; everything else holds still under a finger. */
const MOVABLE =
  '#settings, #scale, #programme, #cue-list, .notice, .notice-composer, button, select, input, textarea, a, label, [role="button"]'

/** Keeps the page as high as what can be seen, and tells the style sheets how much room there is. */
export function followViewport(page: DisplayPage, changed: () => void): void {
  const root = find('#page')
  const surface = find('#surface')
  const { visualViewport } = window
  let later: ReturnType<typeof setTimeout> | undefined

  function measure(): void {
    root.style.height = `${viewportHeight(visualViewport, innerHeight)}px`
    tellRoom()
    changed()
  }
  function tellRoom(): void {
    const { clientWidth: width, clientHeight: height } = surface
    const isWide = width > height
    setFlag(root, 'form', isWide ? 'wide' : 'upright')
    setFlag(root, 'low', (isWide && height <= LOW) || isTiny(width, height))
    setFlag(root, 'tiny', isTiny(width, height))
    setFlag(root, 'short', height <= SHORT || isTiny(width, height))
  }
  function measureTwice(): void {
    requestAnimationFrame(measure)
    clearTimeout(later)
    later = setTimeout(measure, SETTLED_MS)
  }

  window.addEventListener('resize', measure)
  visualViewport?.addEventListener('resize', measure)
  visualViewport?.addEventListener('scroll', measure)
  for (const event of ['orientationchange', 'pageshow']) window.addEventListener(event, measureTwice)
  for (const event of ['focus', 'blur']) find('#name-field').addEventListener(event, measureTwice)
  if (typeof ResizeObserver === 'function') new ResizeObserver(tellRoom).observe(surface)
  window.addEventListener('pagehide', () => clearTimeout(later))

  document.addEventListener(
    'touchmove',
    (event) => {
      const isZoomed = (visualViewport?.scale ?? 1) > 1.01
      const isFree = event.touches.length > 1 || isZoomed || (event.target as Element).closest(MOVABLE)
      if (!isFree && event.cancelable) event.preventDefault()
    },
    { passive: false },
  )
  document.addEventListener('dragstart', (event) => event.preventDefault())
  page.draw(tellRoom)
  measure()
}
