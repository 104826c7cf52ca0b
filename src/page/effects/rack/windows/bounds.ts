import type { Box, Extent } from '../../../controls/surfaces/clamp-to-window'
import { transportFoot } from '../../../windows/measures'
import type { PanelBounds } from '../../../windows/use-floating-panel-drag'

/** What stays in view of a window that is pushed aside, and of its title bar. */
const IN_VIEW = { width: 120, titleBar: 36 }
const MARGIN = 12
const FIRST = { left: 20, cascade: 24 }

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most))

/** Effect windows may hang over the edges, and open one beside the other, below the transport. */
export function effectWindowBounds(order: number): PanelBounds {
  return {
    first: ({ width, height }: Extent, page: Extent) => ({
      x: Math.max(FIRST.left, (page.width - width) / 2 + order * FIRST.cascade),
      y: Math.max(transportFoot() + MARGIN, (page.height - height) / 2) + order * FIRST.cascade,
    }),
    dragged: ({ x, y, width }: Box, page: Extent) => ({
      x: between(IN_VIEW.width - width, x, page.width - IN_VIEW.width),
      y: between(0, y, page.height - IN_VIEW.titleBar),
    }),
    settled: ({ x, y, width }: Box, page: Extent) => ({
      x: Math.max(MARGIN, Math.min(x, page.width - Math.min(width, page.width - 2 * MARGIN) - MARGIN)),
      y: Math.max(0, Math.min(y, page.height - 44)),
    }),
  }
}
