const PULSE_MS = 180
const VIBRATION_MS = 8
const VIBRATION_PAUSE_MS = 100

const pulses = new WeakMap<Element, Animation>()
let vibratedAt = Number.NEGATIVE_INFINITY

/** Tells the hand in the dark that a press was felt; what comes of it says the computer. */
export function pressFeedback(element: Element): void {
  if (document.hidden || element.matches(':disabled')) return
  pulses.get(element)?.cancel()
  if ('animate' in element) {
    const frames = [{ filter: 'brightness(1.18)' }, { filter: 'brightness(1)' }]
    pulses.set(element, element.animate(frames, { duration: PULSE_MS, easing: 'ease-out' }))
  }
  const now = performance.now()
  if (now - vibratedAt < VIBRATION_PAUSE_MS) return
  vibratedAt = now
  try {
    navigator.vibrate?.(VIBRATION_MS)
  } catch {
    // A browser may refuse it.
  }
}

/** Every control answers a press in the same way. */
export function feelPresses(): void {
  document.addEventListener('click', ({ target }) => {
    const control = (target as Element).closest('button, select, a')
    if (control) pressFeedback(control)
  })
}
