import { timingSafeEqual } from 'node:crypto'

/** Takes as long for a near miss as for a wild guess. Where no secret is set, nothing fits. */
export function sameSecret(given: unknown, secret: string): boolean {
  if (typeof given !== 'string' || secret === '') return false
  const [a, b] = [Buffer.from(given), Buffer.from(secret)]
  return a.length === b.length && timingSafeEqual(a, b)
}
