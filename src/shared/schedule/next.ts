import { calendarYears, yearOf } from './calendar'
import { addDays, type CivilDate, localDate } from './dates'
import { isWithin, occurrence, type ScheduleOccurrence } from './days'
import type { ScheduleRule } from './records'

/** Forward or back in time. */
type Direction = 1 | -1

const MAX_STEPS = 1098
/** Further than any date. */
const endOfTime = (direction: Direction) => (direction === 1 ? '9999-12-31' : '0000-01-01')

const isBeyond = (date: CivilDate, limit: CivilDate, direction: Direction) =>
  direction === 1 ? date > limit : date < limit
/** The one of them that lies further in that direction. */
const further = (a: CivilDate, b: CivilDate, direction: Direction) => (isBeyond(a, b, direction) ? a : b)

/** The last day of the stretch around `date` in which only an open day can run. */
function stretchEnd(rule: ScheduleRule, date: CivilDate, direction: Direction): CivilDate {
  if (rule.repeat === 'weekly' && rule.weekdays.length === 0) return endOfTime(direction)
  let end = date
  for (const closure of rule.excludeDates ?? []) {
    if (isWithin(date, closure)) end = further(end, direction === 1 ? closure.end : closure.start, direction)
  }
  const isNational = rule.repeat === 'workday' || rule.repeat === 'restday' || rule.repeat === 'holiday'
  const year = yearOf(date)
  if (!isNational || calendarYears.includes(year)) return end
  const known =
    direction === 1
      ? calendarYears.find((other) => other > year)
      : calendarYears.findLast((other) => other < year)
  return known
    ? addDays(direction === 1 ? `${known}-01-01` : `${known}-12-31`, -direction)
    : endOfTime(direction)
}

/** The next open day behind `date`, if there is one before `end`. */
function openDay(
  rule: ScheduleRule,
  date: CivilDate,
  end: CivilDate,
  direction: Direction,
): CivilDate | null {
  let nearest: CivilDate | null = null
  const following = addDays(date, direction)
  for (const range of rule.includeDates ?? []) {
    const day = further(following, direction === 1 ? range.start : range.end, direction)
    if (!isWithin(day, range) || isBeyond(day, nearest ?? end, direction)) continue
    nearest = day
  }
  return nearest
}

/** The days on which the rule may start, nearest first. Long closures cost one step, or years would take long. */
function* possibleDays(rule: ScheduleRule, from: CivilDate, direction: Direction): Generator<CivilDate> {
  if (rule.repeat === 'once') {
    if (rule.date && !isBeyond(from, rule.date, direction)) yield rule.date
    return
  }
  const [first, last] =
    direction === 1 ? [rule.validFrom, rule.validUntil] : [rule.validUntil, rule.validFrom]
  let date = first ? further(from, first, direction) : from
  for (let step = 0; step <= MAX_STEPS && !(last && isBeyond(date, last, direction)); step += 1) {
    yield date
    const end = stretchEnd(rule, date, direction)
    const open = end === date ? null : openDay(rule, date, end, direction)
    if (!open && end === endOfTime(direction)) return
    date = open ?? addDays(end, direction)
  }
}

/** The rule's nearest start at or after an instant, or at or before it. */
export function adjacentOccurrence(
  rule: ScheduleRule,
  anchor: number,
  direction: Direction,
): ScheduleOccurrence | null {
  for (const date of possibleDays(rule, localDate(anchor), direction)) {
    const start = occurrence(rule, date)
    if (start && (start.at - anchor) * direction >= 0) return start
  }
  return null
}

/** What a search has found holds from its moment until that start, in the same time zone. */
interface Found {
  readonly from: number
  readonly zone: number
  readonly at: number | null
}
const found = new WeakMap<ScheduleRule, Found>()

/** When the rule starts next, after this moment. Asked each second, it searches only when a start has passed. */
export function nextSchedule(rule: ScheduleRule, moment: number): number | null {
  const zone = new Date(moment).getTimezoneOffset()
  const last = found.get(rule)
  const holds = last?.zone === zone && moment >= last.from && (last.at === null || moment < last.at)
  if (last && holds) return last.at
  const at = adjacentOccurrence(rule, moment + 1, 1)?.at ?? null
  found.set(rule, { from: moment, zone, at })
  return at
}
