import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'
import { flushSync } from 'react-dom'
import { useEscape } from '../../escape'
import { ESCAPE_DISMISS, MARK } from '../../marks'
import { rememberFocus } from './remember-focus'

/**
 * For every menu and popover, used by the component that exists while it is open. It closes on Escape
 * and on a press outside, and gives the focus back. By the mark that it sets, keys and
 * gestures of the show see that something is open.
 *
 * A press on `opener`, the button that toggles the surface, is left to that button.
 */
export function useDismiss(
  surface: RefObject<HTMLElement | null>,
  close: () => void,
  opener?: RefObject<HTMLElement | null>,
): void {
  const onClose = useEffectEvent(close)
  useEscape(() => surface.current?.dispatchEvent(new CustomEvent(ESCAPE_DISMISS)), { surface })

  useLayoutEffect(() => {
    const element = surface.current
    if (!element) return
    const page = element.ownerDocument
    const giveBack = rememberFocus(page)

    // Gone before the key is let go, which gives the focus back to playback only when nothing is open.
    const dismiss = () => flushSync(() => onClose())
    const press = (event: Event) => {
      const target = event.target as Node
      if (!element.contains(target) && !opener?.current?.contains(target)) onClose()
    }

    element.setAttribute(MARK.escapeDismiss, 'true')
    element.addEventListener(ESCAPE_DISMISS, dismiss)
    page.defaultView?.addEventListener('pointerdown', press, true)
    return () => {
      element.removeAttribute(MARK.escapeDismiss)
      element.removeEventListener(ESCAPE_DISMISS, dismiss)
      page.defaultView?.removeEventListener('pointerdown', press, true)
      const focus = page.activeElement
      const lost = !focus || focus === page.body || element.contains(focus)
      if (lost) giveBack(element)
    }
  }, [surface, opener])
}
