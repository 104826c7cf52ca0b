import { twoDigits } from '../text/time'

/** A civil day as "2026-01-31": the order of the texts is the order of the days. */
export type CivilDate = string

/** The civil day of an instant, where the program runs. */
export function localDate(instant: number): CivilDate {
  const day = new Date(instant)
  const year = String(day.getFullYear()).padStart(4, '0')
  return `${year}-${twoDigits(day.getMonth() + 1)}-${twoDigits(day.getDate())}`
}

/** Counted in UTC, where every day is as long as any other. */
const utcDay = (date: CivilDate) => new Date(`${date}T00:00Z`)
const dateOfUtc = (day: Date) => day.toISOString().slice(0, 10)

export function isDate(value: unknown): value is CivilDate {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false
  const day = utcDay(value)
  return !Number.isNaN(day.getTime()) && dateOfUtc(day) === value
}

export function addDays(date: CivilDate, days: number): CivilDate {
  const day = utcDay(date)
  day.setUTCDate(day.getUTCDate() + days)
  return dateOfUtc(day)
}

/** 0 is Sunday. */
export const weekdayOf = (date: CivilDate) => utcDay(date).getUTCDay()
