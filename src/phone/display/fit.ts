import { find } from '../common/dom'
import type { DisplayPage } from './page'

export type ClockName = 'primary' | 'secondary'

export interface ClockRoom {
  /** The surface of the display. */
  readonly surface: { readonly width: number; readonly height: number }
  /** No other clock stands beside it. */
  readonly isAlone: boolean
  /** What the digits have for themselves, in px. */
  readonly width: number
  readonly height: number
  /** The width of the text in large figures. */
  readonly units: number
}

const LOW_SURFACE = 650
/** Upright displays were measured on a phone; a tablet has more room, and is read from further off. */
const PHONE = { width: 390, height: 560 }
const LARGEST = {
  wide: { primary: 160, secondary: 95 },
  upright: { primary: 76, secondary: 48 },
  low: { primary: 64, secondary: 42 },
}
const LARGEST_ALONE = 230
/** Px of type for each px of a figure's width; the rest is air. */
const DENSITY = { wide: { primary: 1.58, secondary: 1.5 }, upright: { primary: 1.58, secondary: 0.98 } }

/** The size of a clock's digits, in px: as large as its place allows. */
export function clockSize(name: ClockName, { surface, isAlone, width, height, units }: ClockRoom): number {
  const form = surface.height < surface.width ? 'wide' : 'upright'
  const isLow = form === 'upright' && surface.height <= LOW_SURFACE
  const growth = Math.max(1, Math.min(surface.width / PHONE.width, surface.height / PHONE.height))
  const largest = LARGEST[isLow ? 'low' : form][name] * (form === 'upright' ? growth : 1)
  const size = Math.min(isAlone ? LARGEST_ALONE : largest, (width * DENSITY[form][name]) / units, height)
  return Math.max(1, Math.floor(size * 10) / 10)
}

export interface ClockFit {
  /** The text of a clock is this wide now, in large figures. */
  measure(clock: ClockName, units: number): void
  /** The page has another form. */
  schedule(): void
}

const SMALLEST_SURFACE = 80

/** Keeps the digits as large as they can be. They are measured only when something has another size. */
export function createClockFit(page: DisplayPage): ClockFit {
  const surface = find('#surface')
  const clocks = { primary: find('[data-clock="primary"]'), secondary: find('[data-clock="secondary"]') }
  const units = { primary: 6, secondary: 5 }
  let request = 0

  function fit(): void {
    request = 0
    const { clientWidth: width, clientHeight: height } = surface
    if (width < SMALLEST_SURFACE || height < SMALLEST_SURFACE) return
    const isAlone = page.view.preferences.secondary === 'hidden'
    for (const name of isAlone ? (['primary'] as const) : (['primary', 'secondary'] as const)) {
      const room = roomOf(clocks[name])
      if (!room) continue
      const size = clockSize(name, { surface: { width, height }, isAlone, ...room, units: units[name] })
      const digits = find('.digits', clocks[name])
      digits.style.fontSize = `${size}px`
      // The letters are the system's own, and some are broad.
      const excess = digits.scrollWidth / room.width
      if (excess > 1) digits.style.fontSize = `${Math.floor(size / excess)}px`
    }
  }

  function schedule(): void {
    if (!request) request = requestAnimationFrame(fit)
  }
  if (typeof ResizeObserver === 'function') {
    const observer = new ResizeObserver(schedule)
    for (const element of [surface, clocks.primary, clocks.secondary]) observer.observe(element)
  }
  return {
    measure(clock, width) {
      if (units[clock] === width) return
      units[clock] = width
      schedule()
    },
    schedule,
  }
}

/** What the digits of a clock have, or null while the clock has no place. */
function roomOf(clock: HTMLElement): { width: number; height: number } | null {
  const label = find('.label', clock)
  const [box, text] = [getComputedStyle(clock), getComputedStyle(label)]
  const sum = (...lengths: string[]) =>
    lengths.reduce((total, length) => total + (Number.parseFloat(length) || 0), 0)
  const besideLabel = label.offsetWidth > 0 ? find('.digits', clock).offsetLeft - label.offsetLeft : 0
  const above = besideLabel > 0 ? 0 : label.offsetHeight
  if (clock.clientWidth < 1 || clock.clientHeight < above + 8) return null
  const taken = above + sum(box.paddingTop, box.paddingBottom, text.marginTop, text.marginBottom) + 3
  return {
    width: clock.clientWidth - besideLabel,
    height: Math.max(1, clock.clientHeight - taken),
  }
}

const NOTICE = { smallest: 10, largest: 56, share: 0.42, rounds: 8 }

/** Gives the words of a notice the largest size at which their box holds them. */
export function fitNotice(text: HTMLElement): void {
  const { clientWidth: width, clientHeight: height } = text
  if (width < 1 || height < 1) return
  let low = NOTICE.smallest
  let high = Math.min(NOTICE.largest, Math.max(16, height * NOTICE.share))
  for (let round = 0; round < NOTICE.rounds; round++) {
    const middle = (low + high) / 2
    text.style.fontSize = `${middle}px`
    const fits = text.scrollHeight <= height + 1 && text.scrollWidth <= width + 1
    if (fits) low = middle
    else high = middle
  }
  text.style.fontSize = `${Math.floor(low * 10) / 10}px`
}
