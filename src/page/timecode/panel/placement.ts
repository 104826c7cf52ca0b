import { useEffect, useState } from 'react'
import { type Box, clampToWindow, type Extent } from '../../controls/surfaces/clamp-to-window'
import { byClass, CLASS } from '../../marks'
import { transportFoot, windowScale } from '../../windows/measures'
import type { PanelBounds } from '../../windows/use-floating-panel-drag'

const LEFT = 8
/** With a status of three lines. */
const HEIGHT = 160

const sidebar = () => document.querySelector(byClass(CLASS.sidebar))

/** Where the function menu's button begins; while the sidebar is hidden, where that ends. */
function menuTop(): number {
  const foot = document.querySelector(byClass(CLASS.sidebarFoot))
  return foot?.getBoundingClientRect().top || sidebar()?.getBoundingClientRect().bottom || innerHeight
}

/** Over the empty foot of the sidebar: a longer status makes it grow upwards, not over the function menu. */
const aboveMenu = (box: Box, page: Extent) => clampToWindow(box, { ...page, height: menuTop() })

export const BOUNDS: PanelBounds = {
  first: ({ height }, page) => ({ x: LEFT, y: page.height - height }),
  dragged: aboveMenu,
  settled: aboveMenu,
  neighbour: sidebar,
}

const isLow = () => menuTop() - transportFoot() < HEIGHT * windowScale()

/** Whether all of the panel would lie over the transport: it opens folded then. */
export function useLow(): boolean {
  const [low, setLow] = useState(isLow)
  useEffect(() => {
    const look = new ResizeObserver(() => setLow(isLow()))
    const beside = sidebar()
    if (beside) look.observe(beside)
    return () => look.disconnect()
  }, [])
  return low
}
