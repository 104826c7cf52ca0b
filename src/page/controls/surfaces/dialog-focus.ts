import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent } from 'react'
import { rememberFocus } from './remember-focus'

const CONTROLS =
  'button:enabled, input:enabled, select:enabled, textarea:enabled, a[href], summary, [tabindex]'

/** The controls that the Tab key reaches, in their order. */
function reachable(box: HTMLElement): HTMLElement[] {
  return Array.from(box.querySelectorAll<HTMLElement>(CONTROLS)).filter(
    (control) => control.tabIndex >= 0 && control.getClientRects().length > 0,
  )
}

/** Answers the element to focus when the dialog opens. */
export type FirstFocus = (box: HTMLElement) => HTMLElement | null | undefined

/** What the dialog is about, not the close button in its header. */
const firstControl: FirstFocus = (box) => {
  const controls = reachable(box)
  return controls.find((control) => !control.closest('header')) ?? controls[0]
}

/** Moves the focus into a dialog when it opens, and back when it closes. */
export function useDialogFocus(
  box: RefObject<HTMLElement | null>,
  firstFocus: FirstFocus = firstControl,
): void {
  const choose = useEffectEvent(firstFocus)

  useEffect(() => {
    const element = box.current
    const page = element?.ownerDocument
    if (!element || !page?.defaultView) return
    const giveBack = rememberFocus(page)
    const first = choose(element)
    const view = page.defaultView
    const enter = () => {
      if (!element.contains(page.activeElement)) first?.focus({ preventScroll: true })
    }
    // At once, so that no letter is lost; and again behind the menu that closes with the same press.
    enter()
    const frame = view.requestAnimationFrame(enter)
    return () => {
      view.cancelAnimationFrame(frame)
      giveBack(element)
    }
  }, [box])
}

/** Lets Tab go round inside the dialog instead of leaving it. */
export function keepFocusInside(event: KeyboardEvent, box: HTMLElement): void {
  if (event.key !== 'Tab') return
  const controls = reachable(box)
  const ends = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]]
  const focused = box.ownerDocument.activeElement
  if (controls.length > 0 && focused !== ends[0] && focused !== box) return
  event.preventDefault()
  ends[1]?.focus()
}
