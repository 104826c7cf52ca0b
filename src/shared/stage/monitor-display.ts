import { normalizeLyricTrimMs } from '../lyrics/position'
import { clamp, isRecord } from '../values'

/** The most that file and patch may hold. */
export const MAX_DISPLAY_BYTES = 16 * 1024
const MAX_SLOT = 32

const normalisers = {
  scale: normalizeMonitorScale,
  lyrics: normalizeMonitorScale,
  cue: normalizeMonitorScale,
  lyricTrimMs: normalizeLyricTrimMs,
}
const FIELDS = Object.keys(normalisers) as (keyof typeof normalisers)[]

/**
 * What is set on one board: the size of everything, of the lyrics and of the stage cue in percent, and how much
 * later than usual its lyrics come, in milliseconds.
 */
export type MonitorDisplayFields = { readonly [Field in keyof typeof normalisers]?: number }

export interface MonitorDisplayDocument {
  readonly version: 1
  /** By slot, "1" to "32": a board is known only by its place among those that are open. */
  readonly monitors: Readonly<Record<string, MonitorDisplayFields>>
}

/** What the desktop half has, with what went wrong. */
export interface MonitorDisplaySnapshot extends MonitorDisplayDocument {
  /** There are settings that can't be read, so nothing is saved in this run. */
  readonly unavailable: boolean
  readonly error?: string
}

export type MonitorDisplaySaved =
  | { readonly ok: true; readonly state: MonitorDisplaySnapshot }
  | { readonly ok: false; readonly error: string }

export const NO_MONITORS: MonitorDisplayDocument = Object.freeze({ version: 1, monitors: Object.freeze({}) })

/** In steps of 5 percent. */
export function normalizeMonitorScale(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 100
  return clamp(Math.round(value / 5) * 5, 80, 200)
}

/** The key under which the settings of the board with this number stand. */
export function monitorSlot(value: unknown): string {
  const number = typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : 1
  return String(clamp(number, 1, MAX_SLOT))
}

const isSlot = (key: string) => /^[1-9]\d?$/.test(key) && Number(key) <= MAX_SLOT

function areFields(value: unknown): value is MonitorDisplayFields {
  return (
    isRecord(value) &&
    Object.entries(value).every(
      ([field, amount]) => Object.hasOwn(normalisers, field) && Number.isFinite(amount),
    )
  )
}

export function isMonitorDisplay(value: unknown): value is MonitorDisplayDocument {
  return (
    isRecord(value) &&
    value.version === 1 &&
    isRecord(value.monitors) &&
    Object.entries(value.monitors).every(([key, fields]) => isSlot(key) && areFields(fields))
  )
}

function normalizeFields(fields: MonitorDisplayFields): MonitorDisplayFields {
  const present = FIELDS.filter((field) => fields[field] !== undefined)
  return Object.fromEntries(present.map((field) => [field, normalisers[field](fields[field])]))
}

/** What is no such document as a whole sets nothing. */
export function normalizeMonitorDisplay(value: unknown): MonitorDisplayDocument {
  if (!isMonitorDisplay(value)) return NO_MONITORS
  const monitors = Object.entries(value.monitors).map(([slot, fields]) => [slot, normalizeFields(fields)])
  return { version: 1, monitors: Object.fromEntries(monitors) }
}

/** The document with the patch laid over it; with `missingOnly` the patch fills gaps alone. */
export function mergeMonitorDisplay(
  current: unknown,
  patch: unknown,
  missingOnly = false,
): MonitorDisplayDocument {
  const monitors = { ...normalizeMonitorDisplay(current).monitors }
  for (const [slot, given] of Object.entries(normalizeMonitorDisplay(patch).monitors)) {
    const present = monitors[slot]
    monitors[slot] = normalizeFields(missingOnly ? { ...given, ...present } : { ...present, ...given })
  }
  return { version: 1, monitors }
}
