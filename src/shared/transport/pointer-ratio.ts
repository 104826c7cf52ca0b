/** Where a pointer stands along an element, 0 (left edge) to 1 (right edge). */
export function horizontalRatio(x: number, left: number, width: number): number {
  if (!Number.isFinite(width) || width <= 0) return 0
  return Math.min(1, Math.max(0, (x - left) / width))
}
