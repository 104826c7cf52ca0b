/** Letting go isn't among them: what was being dragged must end. */
const PRESSES = ['pointerdown', 'mousedown', 'click', 'auxclick', 'dblclick', 'contextmenu'] as const

/** Made before the page has listeners of its own, so none of them hears a press while presses are held. */
export function createPointerHold(): (on: boolean) => void {
  let held = false
  for (const type of PRESSES) {
    addEventListener(
      type,
      (event) => {
        if (!held) return
        event.preventDefault()
        event.stopImmediatePropagation()
      },
      true,
    )
  }
  return (on) => {
    held = on
  }
}
