import { cutText } from '../text/cut'
import { clamp } from '../values'

/** What every cleaner here does with one field: it repairs, and never refuses. */

export const MAX_NAME = 256
export const MAX_ID = 128

export const textOf = (value: unknown, limit = MAX_NAME): string =>
  typeof value === 'string' ? cutText(value, limit) : ''

export const idOf = (value: unknown): string => textOf(value, MAX_ID)

export const numberOf = (value: unknown, low: number, high: number, fallback = 0): number =>
  clamp(typeof value === 'number' && Number.isFinite(value) ? value : fallback, low, high)

/** Milliseconds since the epoch. */
export const momentOf = (value: unknown): number => numberOf(value, 0, Number.MAX_SAFE_INTEGER)

export const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

export const listOf = (value: unknown, limit: number): readonly unknown[] =>
  Array.isArray(value) ? value.slice(0, limit) : []
