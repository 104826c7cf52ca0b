/** The browser's own click of a press comes within this time, however busy the phone is. */
const OWN_CLICK_MS = 1000

const endsOn = (button: HTMLElement, { clientX, clientY }: PointerEvent) =>
  button.contains(document.elementFromPoint(clientX, clientY))

/**
 * A browser makes no click of a second finger. A hand in the dark often rests on the glass, and the press of the
 * other one counts all the same.
 */
export function takeAnyFinger(button: HTMLButtonElement): void {
  button.addEventListener('pointerup', (event) => {
    if (!event.isPrimary && endsOn(button, event)) button.click()
  })
}

/**
 * Nor does it make one of a long press, or of a tap while a list still coasts: that only stops the list. Commands are
 * given with each of them, and once.
 */
export function takeEveryPress(button: HTMLButtonElement): void {
  let takenAt = Number.NEGATIVE_INFINITY
  button.addEventListener('pointerup', (event) => {
    if (event.pointerType === 'mouse' || !endsOn(button, event)) return
    takenAt = performance.now()
    button.click()
  })
  button.addEventListener(
    'click',
    (event) => {
      const isOwn = event.detail > 0
      if (isOwn && performance.now() - takenAt < OWN_CLICK_MS) event.stopImmediatePropagation()
    },
    true,
  )
}
