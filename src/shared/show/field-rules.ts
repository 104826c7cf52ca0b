import { patched } from '../values'

type Values = Readonly<Record<string, unknown>>
/** Judges a value that is present; some fields depend on others of their record. */
type Accepts = (value: unknown, record: Values) => boolean

/** What one field of a saved record may hold. */
export interface FieldRule {
  readonly accepts: Accepts
  /** Of a required field: takes the place of a value that is refused or missing. */
  readonly neutral?: string | number | boolean
}

export const required = (accepts: Accepts, neutral: string | number | boolean): FieldRule => ({
  accepts,
  neutral,
})
export const optional = (accepts: Accepts): FieldRule => ({ accepts })

export const isText = (value: unknown): value is string => typeof value === 'string'
export const isFlag = (value: unknown): value is boolean => typeof value === 'boolean'
export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value)
export const inRange = (low: number, high: number) => (value: unknown) =>
  isFiniteNumber(value) && value >= low && value <= high
export const oneOf = (choices: readonly unknown[]) => (value: unknown) => choices.includes(value)

/** What a kind of saved record may hold, to test it by and to mend it by. Other fields are left alone. */
export class FieldRules {
  readonly #rules: ReadonlyMap<string, FieldRule>
  readonly #required: number

  constructor(rules: Readonly<Record<string, FieldRule>>) {
    this.#rules = new Map(Object.entries(rules))
    this.#required = Object.values(rules).filter(({ neutral }) => neutral !== undefined).length
  }

  accept(record: object): boolean {
    const values = record as Values
    let missing = this.#required
    for (const field in values) {
      const rule = this.#rules.get(field)
      const value = values[field]
      if (rule === undefined || value === undefined) continue
      if (!rule.accepts(value, values)) return false
      if (rule.neutral !== undefined) missing -= 1
    }
    return missing === 0
  }

  /** The record with every refused value left out or neutral; the very record when all are accepted. */
  repair<T extends object>(record: T): T {
    if (this.accept(record)) return record
    const values = record as Values
    const patch: Record<string, unknown> = {}
    for (const [field, rule] of this.#rules) {
      const value = values[field]
      if (value === undefined || !rule.accepts(value, values)) patch[field] = rule.neutral
    }
    return patched<T>(record, patch as Partial<T>)
  }
}
