import { type KeyboardEvent, type RefObject, useEffect, useEffectEvent } from 'react'
import { isPointerInteraction } from '../../keyboard/playback-focus'
import {
  focusPlaybackSurface,
  hasBlockingPlaybackDialog,
  isTextEntryTarget,
} from '../../keyboard/playback-surface'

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

/**
 * Moves the focus into a dialog when it opens and back to where it was when it closes. Opened with the pointer,
 * it gives the keys back to playback: the next Enter fires a card and doesn't press the dialog's button again.
 */
export function useDialogFocus(
  box: RefObject<HTMLElement | null>,
  firstFocus: FirstFocus = firstControl,
): void {
  const choose = useEffectEvent(firstFocus)

  useEffect(() => {
    const element = box.current
    const page = element?.ownerDocument
    if (!element || !page?.defaultView) return
    const before = page.activeElement as HTMLElement | null
    const byPointer = isPointerInteraction(page)
    const first = choose(element)
    const view = page.defaultView
    const frame = view.requestAnimationFrame(() => {
      if (!element.contains(page.activeElement)) first?.focus({ preventScroll: true })
    })
    return () => {
      view.cancelAnimationFrame(frame)
      if (!before?.isConnected) return
      before.focus({ preventScroll: true })
      const toPlayback = byPointer && !isTextEntryTarget(before) && !hasBlockingPlaybackDialog(page)
      if (toPlayback) focusPlaybackSurface(before, page)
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
