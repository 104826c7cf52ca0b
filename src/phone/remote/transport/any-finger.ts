/**
 * A browser makes no click of a second finger. A hand in the dark often rests on the glass, and the press of the
 * other one counts all the same.
 */
export function takeAnyFinger(button: HTMLButtonElement): void {
  button.addEventListener('pointerup', ({ isPrimary, clientX, clientY }) => {
    if (!isPrimary && button.contains(document.elementFromPoint(clientX, clientY))) button.click()
  })
}
