/** First and last byte, both included. */
export interface ByteRange {
  start: number
  end: number
}

/**
 * The browser opens six connections, and keeps each until it has read its answer. Of a long one it leaves the rest
 * unread while its buffer is full, and the seventh card would stay silent. What is as short as this it always reads
 * to the end, and then it asks for the next piece.
 */
export const ANSWER_BYTES = 512 * 1024

/**
 * Reads a Range header against the size of the file; null for anything but one usable range. A range that is open at
 * its end gets a short answer.
 */
export function parseRange(header: string, size: number): ByteRange | null {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header) ?? []
  if (first === undefined || last === undefined) return null
  if (first === '' && last !== '') {
    const length = Number(last)
    if (!Number.isSafeInteger(length) || length <= 0 || size === 0) return null
    return { start: Math.max(0, size - length), end: size - 1 }
  }
  const start = Number(first)
  const end = last === '' ? start + ANSWER_BYTES - 1 : Number(last)
  const usable = Number.isSafeInteger(start) && Number.isSafeInteger(end) && start <= end && start < size
  return usable ? { start, end: Math.min(end, size - 1) } : null
}
