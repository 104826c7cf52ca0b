/** A plain record, not a list and not null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

/**
 * The record with the patch laid over it; an undefined value takes its field off.
 * The very record when nothing changes.
 */
export function patched<T extends object>(record: T, patch: Partial<T>): T {
  let next = record
  for (const field in patch) {
    const value = patch[field]
    if (Object.is(next[field], value)) continue
    if (value === undefined) {
      const { [field]: _, ...rest } = next
      next = rest as T
    } else {
      next = { ...next, [field]: value }
    }
  }
  return next
}

export const allFinite = (...values: number[]): boolean => values.every(Number.isFinite)

/** The new list, or the old one itself when both hold the same. */
export function unlessSame<Item>(before: readonly Item[], next: readonly Item[]): readonly Item[] {
  return next.length === before.length && next.every((item, at) => item === before[at]) ? before : next
}
