export interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface Extent {
  width: number
  height: number
}

/** Room between anything that floats and the edge of the window. */
export const WINDOW_MARGIN = 8

/** The nearest place at which the box lies wholly inside the window; one that is too large keeps its start in view. */
export function clampToWindow(box: Box, window: Extent): { x: number; y: number } {
  return {
    x: clamp(box.x, window.width - box.width - WINDOW_MARGIN),
    y: clamp(box.y, window.height - box.height - WINDOW_MARGIN),
  }
}

function clamp(at: number, last: number): number {
  return Math.max(WINDOW_MARGIN, Math.min(at, last))
}

export interface Beside {
  gap?: number
  /** The right edges stand above each other, not the left ones. */
  end?: boolean
}

/** Under its anchor, or above it where there is more room, and always inside the window. */
export function placeBeside(
  anchor: Box,
  surface: Extent,
  window: Extent,
  { gap = 4, end = false }: Beside = {},
): { x: number; y: number } {
  const x = end ? anchor.x + anchor.width - surface.width : anchor.x
  const under = anchor.y + anchor.height + gap
  const over = anchor.y - gap - surface.height
  const fits = under + surface.height <= window.height - WINDOW_MARGIN
  return clampToWindow({ x, y: fits || over < WINDOW_MARGIN ? under : over, ...surface }, window)
}
