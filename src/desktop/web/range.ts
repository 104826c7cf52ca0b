/** First and last byte, both included. */
export interface ByteRange {
  start: number
  end: number
}

/**
 * Reads a Range header against the size of the file; null for anything but one usable range. One that is open at
 * its end gets at most `openBytes`.
 */
export function parseRange(header: string, size: number, openBytes = size): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (first === undefined || last === undefined) return null
  if (first === '' && last !== '') {
    const length = Number(last)
    if (!Number.isSafeInteger(length) || length <= 0 || size === 0) return null
    return { start: Math.max(0, size - length), end: size - 1 }
  }
  const start = Number(first)
  const end = last === '' ? start + openBytes - 1 : Number(last)
  const usable = Number.isSafeInteger(start) && Number.isSafeInteger(end) && start <= end && start < size
  return usable ? { start, end: Math.min(end, size - 1) } : null
}
