/**
 * Guards for unknown values, where `readCounts` builds on `isCount`: a pair survives only if both
 * are safe integers from zero up and `done` does not exceed `total`, so 0 of 0 passes.
 */
export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)
export const isCount = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) >= 0

export function oneOf<T extends string>(value: unknown, names: readonly T[]): value is T {
  return names.includes(value as T)
}

/** How far something is, when both numbers make sense together. */
export function readCounts(value: Record<string, unknown>): { done: number; total: number } | undefined {
  const { done, total } = value
  return isCount(done) && isCount(total) && total >= done ? { done, total } : undefined
}
