import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'

/** Full words, then short ones, then icons alone, then no more than the hand needs. */
const LABELS = ['full', 'short', 'none', 'none least'] as const
/** A row that names what is on view gives up the word on its split button before it cuts that name. */
const LABELS_BESIDE_NAME = ['full', 'short', 'short least', 'none', 'none least'] as const

/** Only when nothing is left to shorten does the row take a second line. */
function shorten(row: HTMLElement): void {
  const name = row.querySelector('.library-place strong')
  for (const labels of name ? LABELS_BESIDE_NAME : LABELS) {
    row.dataset.labels = labels
    const canHelp = labels === 'full' || labels === 'short'
    if (!wraps(row) && !(canHelp && name && isCut(name))) return
  }
}

/** The last group of the row stands below the others. */
function wraps(row: HTMLElement): boolean {
  const { top, height } = row.lastElementChild!.getBoundingClientRect()
  return height > 0 && top - row.getBoundingClientRect().top >= height
}

/** What is on view is worth more than long words on the buttons beside it. */
const isCut = (name: Element) => name.scrollWidth > name.clientWidth

/**
 * Shortens the labels of a row until it fits into one line. How much room they need follows from the language, the
 * interface scale and the buttons that are there: no fixed width tells.
 */
export function useFittingLabels(): RefObject<HTMLDivElement | null> {
  const row = useRef<HTMLDivElement>(null)
  const measured = useRef('')

  useLayoutEffect(() => {
    const text = row.current?.textContent ?? ''
    if (!row.current || text === measured.current) return
    measured.current = text
    shorten(row.current)
  })

  useEffect(() => {
    const element = row.current
    if (!element?.parentElement || typeof ResizeObserver === 'undefined') return
    // Neither of them changes with the labels. The count tells of other letters, when a font or a scale arrives.
    const observer = new ResizeObserver(() => shorten(element))
    observer.observe(element.parentElement)
    const count = element.querySelector('.soft')
    if (count) observer.observe(count)
    return () => observer.disconnect()
  }, [])

  return row
}
