import { type RefObject, useEffectEvent, useLayoutEffect } from 'react'
import { ESCAPE_DISMISS, MARK } from '../../marks'

/**
 * For every menu and popover, used by the component that exists while it is open. It closes on Escape
 * and on a press outside, and gives the focus back to what had it. Without the mark that it sets,
 * Escape would stop all music and leave the menu open.
 *
 * A press on `opener`, the button that toggles the surface, is left to that button.
 */
export function useDismiss(
  surface: RefObject<HTMLElement | null>,
  close: () => void,
  opener?: RefObject<HTMLElement | null>,
): void {
  const onClose = useEffectEvent(close)

  useLayoutEffect(() => {
    const element = surface.current
    if (!element) return
    const page = element.ownerDocument
    const before = page.activeElement as HTMLElement | null

    const dismiss = () => onClose()
    const press = (event: Event) => {
      const target = event.target as Node
      if (!element.contains(target) && !opener?.current?.contains(target)) onClose()
    }
    // Where the key dispatcher runs, it takes Escape first and sends the event instead.
    const key = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return
      event.preventDefault()
      event.stopPropagation()
      onClose()
    }

    element.setAttribute(MARK.escapeDismiss, 'true')
    element.addEventListener(ESCAPE_DISMISS, dismiss)
    page.defaultView?.addEventListener('pointerdown', press, true)
    page.addEventListener('keydown', key)
    return () => {
      element.removeAttribute(MARK.escapeDismiss)
      element.removeEventListener(ESCAPE_DISMISS, dismiss)
      page.defaultView?.removeEventListener('pointerdown', press, true)
      page.removeEventListener('keydown', key)
      const focus = page.activeElement
      const lost = !focus || focus === page.body || element.contains(focus)
      if (lost && before?.isConnected) before.focus({ preventScroll: true })
    }
  }, [surface, opener])
}
