import { type RefObject, useEffect } from 'react'

/** A notice above the cards takes no height from them: the grid hears how high it is, and reaches below the edge. */
export function useFeedbackHeight(
  viewport: RefObject<HTMLElement | null>,
  strip: RefObject<HTMLElement | null>,
  shown: boolean,
): void {
  useEffect(() => {
    const style = viewport.current?.style
    const element = strip.current
    if (!style || !shown || !element || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() =>
      style.setProperty('--grid-feedback-height', `${element.getBoundingClientRect().height}px`),
    )
    observer.observe(element)
    return () => {
      observer.disconnect()
      style.removeProperty('--grid-feedback-height')
    }
  }, [viewport, strip, shown])
}
