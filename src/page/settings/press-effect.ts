import type { MouseEvent } from 'react'

const running = new WeakMap<Element, Animation>()

/** Answers every press of a button in the function menu, also one that changes nothing in sight. */
export function showPress({ target }: MouseEvent): void {
  const button = (target as Element).closest('button:enabled')
  if (!button?.animate) return
  running.get(button)?.cancel()
  const calm = button.ownerDocument.defaultView?.matchMedia('(prefers-reduced-motion: reduce)').matches
  const pressed = { boxShadow: 'inset 0 0 0 2px var(--accent-ink)', ...(!calm && { translate: '0 1px' }) }
  running.set(button, button.animate([{ ...pressed, offset: 0 }], { duration: 240, easing: 'ease-out' }))
}
