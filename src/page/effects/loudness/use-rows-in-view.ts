import { type RefObject, useLayoutEffect, useState } from 'react'
import { listWindow } from '../../library/board/list-geometry'

const USUAL_ROW = 40
const FIRST_ROWS = { top: 0, height: 800, row: USUAL_ROW }

const scrollerOf = (element: HTMLElement): HTMLElement => {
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
  const [view, setView] = useState(FIRST_ROWS)

  useLayoutEffect(() => {
    const element = body.current
    if (!element) return
    const scroller = scrollerOf(element)
    const look = () => {
      const row = element.rows[1]?.getBoundingClientRect().height || USUAL_ROW
      const top = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top
      const next = { top, height: scroller.clientHeight, row }
      setView((last) => (sameRows(last, next, count) ? last : next))
    }
    look()
    const observer = new ResizeObserver(look)
    observer.observe(scroller)
    observer.observe(element)
    scroller.addEventListener('scroll', look, { passive: true })
    return () => {
      observer.disconnect()
      scroller.removeEventListener('scroll', look)
    }
  }, [body, count])

  const { start, end } = rowsOf(view, count)
  return { start, end, above: start * view.row, below: (count - end) * view.row }
}

const rowsOf = ({ top, height, row }: typeof FIRST_ROWS, count: number) => listWindow(count, top, height, row)

function sameRows(one: typeof FIRST_ROWS, other: typeof FIRST_ROWS, count: number): boolean {
  const [before, after] = [rowsOf(one, count), rowsOf(other, count)]
  return one.row === other.row && before.start === after.start && before.end === after.end
}
