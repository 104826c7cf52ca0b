import { isPointerInteraction } from '../../keyboard/playback-focus'
import {
  focusPlaybackSurface,
  hasBlockingPlaybackDialog,
  isTextEntryTarget,
} from '../../keyboard/playback-surface'

/**
 * For whatever opens over the window: answers how the focus goes back to where it was. What was opened with the
 * pointer gives the keys back to playback: the next Enter fires a card and doesn't press its button again.
 */
export function rememberFocus(page: Document): (closing: Element) => void {
  const before = page.activeElement as HTMLElement | null
  const byPointer = isPointerInteraction(page)
  return (closing) => {
    if (!before?.isConnected) return
    before.focus({ preventScroll: true })
    const toPlayback = byPointer && !isTextEntryTarget(before) && !hasBlockingPlaybackDialog(page, closing)
    if (toPlayback) focusPlaybackSurface(before, page)
  }
}
