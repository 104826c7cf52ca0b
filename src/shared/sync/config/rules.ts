import { isCardColor } from '../../show/card-fields'
import { isCount } from '../projects'
import type { SyncConfig } from './records'

/** What a value is judged against: the settings that it came in, and the card that it is for. */
export interface Received {
  readonly config: SyncConfig
  /** The card as it came; its other fields may be anything. */
  readonly card: Readonly<Record<string, unknown>>
  /** Seconds of the same file on this computer. */
  readonly duration: number
  readonly place: number
}

export type Accepts = (value: unknown, received: Received) => boolean

export const LATEST_MOMENT = Number.MAX_SAFE_INTEGER
const MAX_TEXT = 4096

export const text =
  (limit = MAX_TEXT): Accepts =>
  (value) =>
    typeof value === 'string' && value.length <= limit

export const number =
  (low: number, high: number): Accepts =>
  (value) =>
    Number.isFinite(value) && (value as number) >= low && (value as number) <= high

export const whole =
  (low: number, high: number): Accepts =>
  (value) =>
    Number.isSafeInteger(value) && (value as number) >= low && (value as number) <= high

export const orNull =
  (accepts: Accepts): Accepts =>
  (value, received) =>
    value === null || accepts(value, received)

export const flag: Accepts = (value) => typeof value === 'boolean'

export const oneOf =
  (choices: readonly unknown[]): Accepts =>
  (value) =>
    choices.includes(value)

export const hexColor: Accepts = (value) => isCardColor(value)

/** A colour, or the name of one. */
export const colorToken = (value: unknown): boolean =>
  isCardColor(value) || (typeof value === 'string' && /^[a-z][a-z\d-]{0,31}$/i.test(value))

export const count: Accepts = (value) => isCount(value)

export const finiteOr = (value: unknown, otherwise: number): number =>
  Number.isFinite(value) ? (value as number) : otherwise
