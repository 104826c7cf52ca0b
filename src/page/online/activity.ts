import { beijingDay } from '#shared/online/china-day'
import type { Stop } from '#shared/scope'

/** Asks for a report when the network comes back, and at the operator's first touch of a new day. */
export function followActivity(page: Document, report: () => Promise<unknown>): Stop {
  const view = page.defaultView!
  let day = beijingDay(Date.now())
  const ask = () => void report().catch(() => {})
  function onTouch({ isTrusted }: Event): void {
    const today = beijingDay(Date.now())
    if (!isTrusted || page.visibilityState !== 'visible' || today === day) return
    day = today
    ask()
  }
  const options = { capture: true, passive: true }
  view.addEventListener('online', ask)
  page.addEventListener('pointerdown', onTouch, options)
  page.addEventListener('keydown', onTouch, options)
  return () => {
    view.removeEventListener('online', ask)
    page.removeEventListener('pointerdown', onTouch, options)
    page.removeEventListener('keydown', onTouch, options)
  }
}
