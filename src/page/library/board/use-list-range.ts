import { type RefObject, useCallback, useEffect, useLayoutEffect, useState } from 'react'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import { LIST_INSET, LIST_ROW_HEIGHTS, listWindow } from './list-geometry'

interface ListView {
  viewport: RefObject<HTMLElement | null>
  /** As high as a row with its gap. */
  probe: RefObject<HTMLElement | null>
  size: UiPreferences['libraryListSize']
  count: number
  /** Cards are shown in a list at all. */
  active: boolean
}

const USUAL_HEIGHT = 600

/** Which rows to draw, following the scrolling; scrolling among rows that are drawn already draws nothing. */
export function useListRange({ viewport, probe, size, count, active }: ListView) {
  const [view, setView] = useState(() => ({
    top: 0,
    height: USUAL_HEIGHT,
    pitch: LIST_ROW_HEIGHTS[size],
  }))

  const refresh = useCallback(() => {
    const element = viewport.current
    if (!active || !element || !probe.current) return
    const pitch = probe.current.getBoundingClientRect().height || LIST_ROW_HEIGHTS[size]
    const next = { top: element.scrollTop, height: element.clientHeight, pitch }
    setView((last) => (sameRows(last, next, count) ? last : next))
  }, [viewport, probe, size, count, active])

  useLayoutEffect(refresh, [refresh])
  useEffect(() => {
    if (!active || !viewport.current || !probe.current || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(refresh)
    observer.observe(viewport.current)
    observer.observe(probe.current)
    return () => observer.disconnect()
  }, [viewport, probe, refresh, active])

  return { range: rowsOf(view, count), pitch: view.pitch, refresh }
}

interface View {
  readonly top: number
  readonly height: number
  readonly pitch: number
}

const rowsOf = ({ top, height, pitch }: View, count: number) =>
  listWindow(count, top - LIST_INSET, Math.max(0, height - 2 * LIST_INSET), pitch)

function sameRows(a: View, b: View, count: number): boolean {
  if (a.pitch !== b.pitch) return false
  const [before, after] = [rowsOf(a, count), rowsOf(b, count)]
  return before.start === after.start && before.end === after.end
}
