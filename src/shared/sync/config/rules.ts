/*
 * Small checks for values of unknown type, and functions that build or combine them. A rule
 * answers yes or no and narrows the type, without converting the value. The field tables put them
 * together, as `orNull(text(160))` does.
 */
import { isCardColor } from '../../show/card-fields'
import { isCount } from '../projects'

/** Whether a value that has arrived can be used. */
export type Rule<Value> = (value: unknown) => value is Value

export const LATEST_MOMENT = Number.MAX_SAFE_INTEGER
const MAX_TEXT = 4096

export const text =
  (limit = MAX_TEXT): Rule<string> =>
  (value): value is string =>
    typeof value === 'string' && value.length <= limit

/**
 * Both bounds belong to the range. NaN fails, since it compares false with either.
 */
export const number =
  (low: number, high: number): Rule<number> =>
  (value): value is number =>
    typeof value === 'number' && value >= low && value <= high

/**
 * With a high bound below the low one nothing passes, as for a place in an empty list.
 */
export const whole =
  (low: number, high: number): Rule<number> =>
  (value): value is number =>
    Number.isSafeInteger(value) && number(low, high)(value)

/**
 * Lets null through but leaves undefined to the inner rule, so a field that is missing isn't taken
 * for one that is empty.
 */
export const orNull =
  <Value>(rule: Rule<Value>): Rule<Value | null> =>
  (value) =>
    value === null || rule(value)

export const flag: Rule<boolean> = (value) => typeof value === 'boolean'

export const oneOf =
  <const Value>(choices: readonly Value[]): Rule<Value> =>
  (value): value is Value =>
    choices.some((choice) => choice === value)

export const hexColor: Rule<string> = (value) => isCardColor(value)

/** A colour, or the name of one. */
export const colorToken: Rule<string> = (value): value is string =>
  isCardColor(value) || (typeof value === 'string' && /^[a-z][a-z\d-]{0,31}$/i.test(value))

export const count: Rule<number> = (value) => isCount(value)

/**
 * JSON writes NaN and infinities as null, so they are replaced before a value is sent.
 */
export const finiteOr = <Otherwise>(value: unknown, otherwise: Otherwise): number | Otherwise =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

/** For what only some hosts send. */
export const orMissing =
  <Value>(rule: Rule<Value>): Rule<Value | undefined> =>
  (value) =>
    value === undefined || rule(value)
