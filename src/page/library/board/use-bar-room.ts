import { type RefObject, useCallback, useEffect, useRef } from 'react'

/**
 * Room behind the last row, as high as the bars that lie over the foot of the cards. What of it is in view stays
 * until it is scrolled away: no card moves because a bar goes.
 */
export function useBarRoom(viewport: RefObject<HTMLElement | null>, bars: RefObject<HTMLElement | null>) {
  const room = useRef(0)

  const update = useCallback(() => {
    const cards = viewport.current
    if (!cards || !bars.current) return
    const { scrollTop, clientHeight, scrollHeight } = cards
    const inView = scrollTop + clientHeight - (scrollHeight - room.current)
    const next = Math.max(coveredBy(bars.current, cards), Math.min(room.current, inView))
    if (next === room.current) return
    room.current = next
    cards.style.setProperty('--bar-room', `${next}px`)
  }, [viewport, bars])

  useEffect(() => {
    if (!viewport.current || !bars.current || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(update)
    observer.observe(viewport.current)
    observer.observe(bars.current)
    return () => observer.disconnect()
  }, [viewport, bars, update])

  const scrolled = useCallback(() => {
    if (room.current > 0) update()
  }, [update])
  return { room, scrolled }
}

/** In a low window the bars lie above the cards. */
function coveredBy(bars: HTMLElement, cards: HTMLElement): number {
  const [bar, view] = [bars.getBoundingClientRect(), cards.getBoundingClientRect()]
  return bar.height > 0 && bar.bottom > view.top ? Math.max(0, view.bottom - bar.top) : 0
}
