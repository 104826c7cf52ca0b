import { Scope } from '#shared/scope'

export type NoticeVariant = 'main' | 'monitor'

const TRIES = 9
const SMALLEST = 10
/** How much of its surface's height a line may take at most. */
const LARGEST = {
  main: (surface: HTMLElement) => Math.max(16, surface.clientHeight * 0.66),
  monitor: (_: HTMLElement, height: number) => Math.min(72, Math.max(16, height * 0.42)),
}

/** What shapes the text; measures and places are the copy's own. */
const COPIED = [
  'display',
  'align-items',
  'justify-content',
  'white-space',
  'overflow-wrap',
  'word-break',
  'word-spacing',
  'text-align',
  'text-indent',
  'text-transform',
  'direction',
  'font-family',
  'font-weight',
  'font-style',
  'font-stretch',
  'font-variant',
  'font-feature-settings',
  'font-variation-settings',
  'font-kerning',
  'font-synthesis',
  'font-optical-sizing',
  'text-rendering',
]

/**
 * Keeps the text as large as its box allows. The visible text is never measured: a hidden copy is, so that
 * nobody sees the sizes that are tried.
 */
export function fitNoticeText(surface: HTMLElement, text: HTMLElement, variant: NoticeVariant): () => void {
  const scope = new Scope()
  const page = text.ownerDocument
  const view = page.defaultView!
  let [width, height] = [-1, -1]

  function fitBox(force = false): void {
    if (scope.ended) return
    const box = text.getBoundingClientRect()
    // A board is magnified as a whole, and sizes of type are those inside it.
    const zoom = text.offsetWidth > 0 ? box.width / text.offsetWidth : 1
    const [wide, high] = [box.width / zoom, box.height / zoom]
    if (wide < 1 || high < 1) {
      text.style.visibility = 'hidden'
      ;[width, height] = [-1, -1]
      return
    }
    if (!force && wide === width && high === height) return
    ;[width, height] = [wide, high]
    const size = largestFit(surface, text, LARGEST[variant](surface, high), wide, high)
    // Laid out once without bars: one that the old size needed would take room from the new one, and stay.
    text.style.overflow = 'hidden'
    text.style.fontSize = `${size}px`
    void text.offsetHeight
    text.style.overflow = ''
    text.style.visibility = ''
  }
  const fitAnew = () => fitBox(true)

  const observer = new view.ResizeObserver(() => fitBox())
  observer.observe(text, { box: 'border-box' })
  scope.add(() => observer.disconnect())
  for (const event of ['loadingdone', 'loadingerror']) {
    page.fonts?.addEventListener(event, fitAnew)
    scope.add(() => page.fonts?.removeEventListener(event, fitAnew))
  }
  page.fonts?.ready.then(fitAnew)
  fitBox(true)
  return () => scope.dispose()
}

/** The largest size, to a tenth of a pixel, at which the text stays in a box of these measures. */
function largestFit(
  surface: HTMLElement,
  text: HTMLElement,
  largest: number,
  width: number,
  height: number,
): number {
  const page = text.ownerDocument
  const style = page.defaultView!.getComputedStyle(text)
  const current = Number.parseFloat(style.fontSize) || 30
  const inSizes = (length: string, unit = '') =>
    length === 'normal' ? length : `${Number.parseFloat(length) / current}${unit}`

  const copy = page.createElement('div')
  copy.className = text.className
  copy.ariaHidden = 'true'
  copy.dataset.noticeMeasure = ''
  for (const name of COPIED) copy.style.setProperty(name, style.getPropertyValue(name))
  Object.assign(copy.style, {
    position: 'fixed',
    left: '-100000px',
    visibility: 'hidden',
    pointerEvents: 'none',
    contain: 'layout style paint',
    overflow: 'auto',
    boxSizing: 'border-box',
    width: `${width}px`,
    height: `${height}px`,
    minWidth: '0',
    minHeight: '0',
    maxWidth: 'none',
    maxHeight: 'none',
    margin: '0',
    padding: '0',
    border: '0',
    lineHeight: inSizes(style.lineHeight),
    letterSpacing: inSizes(style.letterSpacing, 'em'),
  })
  copy.textContent = text.textContent
  surface.append(copy)
  try {
    let [low, high] = [SMALLEST, largest]
    for (let step = 0; step < TRIES; step += 1) {
      const middle = (low + high) / 2
      copy.style.fontSize = `${middle}px`
      const fits = copy.scrollHeight <= copy.clientHeight && copy.scrollWidth <= copy.clientWidth
      if (fits) low = middle
      else high = middle
    }
    return Math.floor(low * 10) / 10
  } finally {
    copy.remove()
  }
}
