import { type RefObject, useEffect, useState } from 'react'
import { listWindow } from '../../library/board/list-geometry'

const USUAL_ROW = 40
const OUT_OF_VIEW = { top: 0, height: 0, row: USUAL_ROW }
type View = typeof OUT_OF_VIEW

function scrollerOf(element: HTMLElement): HTMLElement {
  const scrolls = (one: HTMLElement) => /auto|scroll/.test(getComputedStyle(one).overflowY)
  let parent = element.parentElement
  while (parent && !scrolls(parent)) parent = parent.parentElement
  return parent ?? element.ownerDocument.documentElement
}

/**
 * Which rows of a long table to draw while something around it scrolls, and how much room the others take. All
 * rows are as high as the second one, which stands behind the room above.
 */
export function useRowsInView(body: RefObject<HTMLTableSectionElement | null>, count: number) {
  const [view, setView] = useState(OUT_OF_VIEW)

  useEffect(() => {
    const element = body.current
    if (!element) return
    let scroller: HTMLElement | undefined
    const look = () => {
      if (!scroller) {
        scroller = scrollerOf(element)
        scroller.addEventListener('scroll', look, { passive: true })
        observer.observe(scroller)
      }
      const row = element.rows[1]?.getBoundingClientRect().height || USUAL_ROW
      const top = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top
      const next = { top, height: scroller.clientHeight, row }
      setView((last) => (sameRows(last, next, count) ? last : next))
    }
    // It looks first when everything has its place: to ask before would lay out the whole window once more.
    const observer = new ResizeObserver(look)
    observer.observe(element)
    return () => {
      observer.disconnect()
      scroller?.removeEventListener('scroll', look)
    }
  }, [body, count])

  const { start, end } = rowsOf(view, count)
  return { start, end, above: start * view.row, below: (count - end) * view.row }
}

/** `top` is negative while something else stands above the table. */
const rowsOf = ({ top, height, row }: View, count: number) =>
  listWindow(count, top, height + Math.min(0, top), row)

function sameRows(one: View, other: View, count: number): boolean {
  const [before, after] = [rowsOf(one, count), rowsOf(other, count)]
  return one.row === other.row && before.start === after.start && before.end === after.end
}
