import type { Stop } from '#shared/scope'

/** A frame that comes late never jumps. */
const LONGEST_STEP_MS = 150
/** How long the end is shown before the text begins anew. */
const REST_MS = 1400

export interface AutoScroll {
  /** In pixels a second. */
  readonly speed: number
  readonly repeat: boolean
  /** The end is reached, or there is nothing to scroll. */
  readonly onEnd: () => void
}

/**
 * Moves a text up evenly, on the frames of the window that shows it. What the scroll position rounds is carried
 * on, up or down, or the speeds would be others than those that were chosen.
 */
export function startAutoScroll(field: HTMLElement, { speed, repeat, onEnd }: AutoScroll): Stop {
  const page = field.ownerDocument
  const view = page.defaultView!
  let last: number | null = null
  let carried = 0
  let endedAt: number | null = null
  let frame = view.requestAnimationFrame(step)

  function step(now: number): void {
    const elapsed = last === null || page.hidden ? 0 : Math.min(LONGEST_STEP_MS, now - last)
    last = now
    const bottom = field.scrollHeight - field.clientHeight
    if (bottom <= 0) {
      onEnd()
      return
    }
    const next = field.scrollTop + carried + (elapsed * speed) / 1000
    if (next < bottom) {
      field.scrollTop = next
      carried = next - field.scrollTop
    } else {
      field.scrollTop = bottom
      carried = 0
      if (!repeat) {
        onEnd()
        return
      }
      endedAt ??= now
      if (now - endedAt > REST_MS) {
        field.scrollTop = 0
        endedAt = null
      }
    }
    frame = view.requestAnimationFrame(step)
  }
  return () => view.cancelAnimationFrame(frame)
}
