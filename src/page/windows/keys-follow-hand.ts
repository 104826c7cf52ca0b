import type { Stop } from '#shared/scope'
import { hasBlockingPlaybackDialog, isTextEntryTarget } from '../keyboard/playback-surface'
import { isSameScreen, screenOf } from './screens'

/** In front of all further windows, and with the keys, unless it has been put away. */
export function focusMainWindow(): void {
  window.ombrixDesktop?.focusWindow().catch(() => {})
}

/**
 * An operator who has just seen to a board on another screen comes back with the mouse and presses Enter. Without a
 * click the system would still send the key to the board, and nothing would play.
 */
export function keysFollowHand(child: Window): Stop {
  const comeBack = () => {
    const page = child.document
    const busy = isTextEntryTarget(page.activeElement) || hasBlockingPlaybackDialog(page)
    if (!page.hasFocus() || busy || isSameScreen(screenOf(child), screenOf(window))) return
    focusMainWindow()
  }
  const main = document.documentElement
  main.addEventListener('mouseenter', comeBack)
  return () => main.removeEventListener('mouseenter', comeBack)
}
