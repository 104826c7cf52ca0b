import { twoDigits } from '../text/time'

/** 1.001 * 1000 is a little less than 1001. */
const HAIR = 1e-7
/** The four small figures of a fraction are together as wide as this many large ones. */
const FRACTION_UNITS = 1.2

/** A board's clock: "mm:ss", with hours when there are any, and with milliseconds when precise. */
export function formatMonitorTime(seconds: number, precise = false): string {
  if (!Number.isFinite(seconds)) return precise ? '--:--.---' : '--:--'
  const ms = Math.floor(Math.max(0, seconds) * 1000 + HAIR)
  const whole = Math.floor(ms / 1000)
  const hours = Math.floor(whole / 3600)
  const text = `${hours > 0 ? `${hours}:` : ''}${twoDigits(Math.floor(whole / 60) % 60)}:${twoDigits(whole % 60)}`
  return precise ? `${text}.${String(ms % 1000).padStart(3, '0')}` : text
}

/** How many large figures wide a clock is; a short one takes the room of five. */
const monitorClockCharacters = (text: string): number => Math.max(5, text.length)

export interface MonitorTimeParts {
  /** The large figures, with the sign of a clock that counts down. */
  readonly whole: string
  /** The small ones; empty unless precise. */
  readonly fraction: string
  /** The width of both, in large figures. */
  readonly units: number
}

export function monitorTimeParts(seconds: number, precise = false, remaining = false): MonitorTimeParts {
  const [figures, small] = formatMonitorTime(seconds, precise).split('.')
  const whole = `${remaining ? '−' : ''}${figures}`
  const fraction = small === undefined ? '' : `.${small}`
  return { whole, fraction, units: monitorClockCharacters(whole) + (fraction ? FRACTION_UNITS : 0) }
}
