/** What one field of a saved record may hold. */
export interface FieldRule {
  /** Judges a value that is present; some fields depend on others of their record. */
  readonly accepts: (value: unknown, record: Readonly<Record<string, unknown>>) => boolean
  /** Makes the field a required one; takes the place of a value that is refused. */
  readonly neutral?: string | number | boolean
}

export type FieldRules = readonly (readonly [field: string, rule: FieldRule])[]

export const isText = (value: unknown): value is string => typeof value === 'string'
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean'
export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
export const inRange = (low: number, high: number) => (value: unknown) =>
  isFiniteNumber(value) && value >= low && value <= high
export const oneOf = (choices: readonly unknown[]) => (value: unknown) => choices.includes(value)

function holds(record: Readonly<Record<string, unknown>>, field: string, rule: FieldRule): boolean {
  const value = record[field]
  return value === undefined ? rule.neutral === undefined : rule.accepts(value, record)
}

export function passesRules(record: Readonly<Record<string, unknown>>, rules: FieldRules): boolean {
  for (const [field, rule] of rules) if (!holds(record, field, rule)) return false
  return true
}

/** The record with every refused value left out or neutral; the very record when all are accepted. */
export function repairFields<T extends object>(record: T, rules: FieldRules): T {
  const given = record as Readonly<Record<string, unknown>>
  if (passesRules(given, rules)) return record
  const refused = new Map(rules.filter(([field, rule]) => !holds(given, field, rule)))
  const kept = Object.entries(given).filter(([field]) => !refused.has(field))
  const neutral = [...refused].flatMap(([field, rule]) =>
    rule.neutral === undefined ? [] : [[field, rule.neutral]],
  )
  return Object.fromEntries([...kept, ...neutral]) as T
}
