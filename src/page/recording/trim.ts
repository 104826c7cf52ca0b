const SMALLEST_RANGE = 0.01

export interface Range {
  start: number
  end: number
}

/** Moves one end of the range that is kept; the two never meet. */
export function moveTrim(range: Range, point: keyof Range, seconds: number, length: number): Range {
  if (!Number.isFinite(seconds) || !(length > 0)) return range
  const gap = Math.min(SMALLEST_RANGE, length)
  const rounded = seconds >= length ? length : Math.round(seconds * 100) / 100
  return point === 'start'
    ? { ...range, start: Math.max(0, Math.min(rounded, range.end - gap)) }
    : { ...range, end: Math.min(length, Math.max(rounded, range.start + gap)) }
}
