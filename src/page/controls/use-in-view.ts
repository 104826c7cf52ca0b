import { type RefObject, useEffect, useState } from 'react'

/** What comes into view within so many pixels is drawn already. */
const AHEAD = '600px'

const hearers = new WeakMap<Element, (entry: IntersectionObserverEntry) => void>()
let shared: IntersectionObserver | null = null

/** One observer for all elements: each of its own would ask for the layout once more. */
function observer(): IntersectionObserver {
  shared ??= new IntersectionObserver(
    (entries) => {
      for (const entry of entries) hearers.get(entry.target)?.(entry)
    },
    { scrollMargin: AHEAD },
  )
  return shared
}

/**
 * Whether an element is in view, or close to it: a long list draws the parts of its items only there. Out of view, the
 * element keeps the height that it had.
 */
export function useInView(element: RefObject<HTMLElement | null>): boolean {
  const [inView, setInView] = useState(() => !('IntersectionObserver' in window))
  useEffect(() => {
    const target = element.current
    if (!target || !('IntersectionObserver' in window)) return
    hearers.set(target, ({ isIntersecting, boundingClientRect: { height } }) => {
      target.style.minHeight = isIntersecting ? '' : `${height}px`
      setInView(isIntersecting)
    })
    observer().observe(target)
    return () => observer().unobserve(target)
  }, [element])
  return inView
}
