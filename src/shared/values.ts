/** A plain record, not a list and not null. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/**
 * The record with the patch laid over it; an undefined value takes its field off.
 * The very record when nothing changes.
 */
export function patched<T extends object>(record: T, patch: Partial<T>): T {
  const fields = Object.keys(patch) as (keyof T)[]
  if (fields.every((field) => Object.is(record[field], patch[field]))) return record
  const next = { ...record, ...patch }
  if (fields.every((field) => patch[field] !== undefined)) return next
  return Object.fromEntries(Object.entries(next).filter(([, value]) => value !== undefined)) as T
}
