import type { Stop } from '#shared/scope'
import { WINDOW_MARGIN } from '../controls/surfaces/clamp-to-window'
import { byClass, CLASS } from '../marks'

interface PageWindow {
  platform?: string
  /** Who draws the title bar: "system" or the page. */
  caption?: string | undefined
  innerWidth: number
  innerHeight: number
  outerWidth: number
}

const pageWindow = (): PageWindow => ({
  platform: window.ombrixDesktop?.platform,
  caption: document.documentElement.dataset.caption,
  innerWidth: window.innerWidth,
  innerHeight: window.innerHeight,
  outerWidth: window.outerWidth,
})

/** The corner of the inset window buttons, in points of the system: what lies in it, and where it begins. */
const BUTTONS = { right: 84, bottom: 42, left: 12 }

/** On macOS, moves a floating panel out of the corner where the window buttons lie over the page. */
export function avoidMacWindowButtons(
  x: number,
  y: number,
  width: number,
  height: number,
  { platform, caption, innerWidth, innerHeight, outerWidth }: PageWindow = pageWindow(),
): { x: number; y: number } {
  if (platform !== 'darwin' || caption === 'system') return { x, y }
  const scale = outerWidth > 0 ? innerWidth / outerWidth : 1
  const right = Math.ceil(BUTTONS.right * scale)
  const bottom = Math.ceil(BUTTONS.bottom * scale)
  if (x >= right || x + width <= BUTTONS.left * scale || y >= bottom) return { x, y }

  const fitsBeside = right + width <= innerWidth - WINDOW_MARGIN
  const fitsBelow = bottom + height <= innerHeight - WINDOW_MARGIN
  return fitsBeside && (right - x < bottom - y || !fitsBelow) ? { x: right, y } : { x, y: bottom }
}

/** Cuts the part of a panel that lies over the header out of the window's drag area, for as long as it is open. */
export function protectFloatingCaption(panel: HTMLElement): Stop | undefined {
  const page = panel.ownerDocument
  const header = page.querySelector<HTMLElement>(`${byClass(CLASS.shell)} > header`)
  if (!header) return undefined

  const exclusion = page.createElement('div')
  exclusion.className = CLASS.captionExclusion
  exclusion.setAttribute('aria-hidden', 'true')
  let shown = ''

  function update() {
    const over = intersection(panel.getBoundingClientRect(), header!.getBoundingClientRect())
    if (!over) {
      exclusion.remove()
      shown = ''
      return
    }
    const place = `left:${over.left}px;top:${over.top}px;width:${over.width}px;height:${over.height}px`
    if (place === shown) return
    shown = place
    exclusion.style.cssText = place
    if (!exclusion.isConnected) header!.append(exclusion)
  }

  const sizes = new ResizeObserver(update)
  sizes.observe(header)
  sizes.observe(panel)
  const moves = new MutationObserver(update)
  moves.observe(panel, { attributes: true, attributeFilter: ['style'] })
  update()
  return () => {
    sizes.disconnect()
    moves.disconnect()
    exclusion.remove()
  }
}

function intersection(a: DOMRect, b: DOMRect) {
  const left = Math.max(a.left, b.left)
  const top = Math.max(a.top, b.top)
  const width = Math.min(a.right, b.right) - left
  const height = Math.min(a.bottom, b.bottom) - top
  return width > 0 && height > 0 ? { left, top, width, height } : null
}
