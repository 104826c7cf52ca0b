import { nationalDay } from './calendar'
import { type CivilDate, localDate, weekdayOf } from './dates'
import type { ScheduleDateRange, ScheduleRule, ScheduleSettings } from './records'

/** A start is played this late at most: whoever waits for music at nine hears it at nine or not at all. */
const MAX_LATE_MS = 2000
/** A longer time between two looks at the clock means that the computer slept or its clock was set. */
export const MAX_WINDOW_MS = 5000

export const isWithin = (date: CivilDate, { start, end }: ScheduleDateRange) => start <= date && date <= end

const NATIONAL = {
  workday: ['workday'],
  restday: ['holiday', 'weekend'],
  holiday: ['holiday'],
}

/** Whether the rule runs on that day. Open days count more than closures and repetition, and less than its limits. */
export function scheduleDayDecision(
  rule: ScheduleRule,
  date: CivilDate,
): 'run' | 'excluded' | 'outside' | 'unknown' {
  const { repeat, validFrom, validUntil, includeDates, excludeDates } = rule
  if ((validFrom && date < validFrom) || (validUntil && date > validUntil)) return 'outside'
  if (repeat === 'once' && date !== rule.date) return 'outside'
  if (includeDates?.some((range) => isWithin(date, range))) return 'run'
  if (excludeDates?.some((range) => isWithin(date, range))) return 'excluded'
  if (repeat === 'daily' || repeat === 'once') return 'run'
  const weekday = weekdayOf(date)
  if (repeat === 'weekly') return rule.weekdays.includes(weekday) ? 'run' : 'excluded'
  const day = nationalDay(date, weekday)
  if (day === 'unknown') return 'unknown'
  return NATIONAL[repeat].includes(day) ? 'run' : 'excluded'
}

/** One start of a rule. */
export interface ScheduleOccurrence {
  /** Names it for ever: what was started under this key never starts again. */
  readonly key: string
  readonly at: number
  readonly rule: ScheduleRule
}

const startOf = ({ title: _, ...rule }: ScheduleRule) => JSON.stringify(rule)
/** Both start the same at the same times. The title may change at any moment. */
export const isSameStart = (a: ScheduleRule, b: ScheduleRule) => startOf(a) === startOf(b)

export const hasTarget = ({ projectId, mode, categoryId, trackId }: ScheduleRule) =>
  projectId !== '' && (mode === 'single' ? trackId : categoryId) !== ''

/** The rule's start on that day; none where the clocks leave its time out. A time that comes twice is its first. */
export function occurrence(rule: ScheduleRule, date: CivilDate): ScheduleOccurrence | null {
  if (!rule.enabled || !hasTarget(rule) || scheduleDayDecision(rule, date) !== 'run') return null
  const start = new Date(`${date}T${rule.time}`)
  const at = start.getTime()
  const [hours, minutes] = rule.time.split(':').map(Number)
  const isThere = start.getHours() === hours && start.getMinutes() === minutes && localDate(at) === date
  return isThere ? { key: `${rule.id}|${date}|${rule.time}`, at, rule } : null
}

/** Of two plans at one time the one that counts more comes first; the same ones always come in the same order. */
export function compareStarts(
  a: Pick<ScheduleOccurrence, 'at' | 'rule'>,
  b: Pick<ScheduleOccurrence, 'at' | 'rule'>,
): number {
  return a.at - b.at || b.rule.priority - a.rule.priority || (a.rule.id < b.rule.id ? -1 : 1)
}

/** What starts after `from` and until `until`, and what was found too late to be played. */
export function dueSchedule(
  { enabled, rules }: ScheduleSettings,
  from: number,
  until: number,
  isHandled: (key: string) => boolean = () => false,
): { readonly due: ScheduleOccurrence[]; readonly missed: ScheduleOccurrence[] } {
  const isWindow = enabled && until > from && until - from <= MAX_WINDOW_MS
  const dates = isWindow ? new Set([localDate(from), localDate(until)]) : []
  const starts = [...dates]
    .flatMap((date) => rules.flatMap((rule) => occurrence(rule, date) ?? []))
    .filter(({ key, at }) => at > from && at <= until && !isHandled(key))
    .sort(compareStarts)
  const isMissed = ({ at }: ScheduleOccurrence) => until - at > MAX_LATE_MS
  return { due: starts.filter((start) => !isMissed(start)), missed: starts.filter(isMissed) }
}
