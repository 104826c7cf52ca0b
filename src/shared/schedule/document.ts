import { cutText } from '../text/cut'
import { clamp, isRecord } from '../values'
import { isDate } from './dates'
import {
  MAX_SCHEDULE_RANGES,
  MAX_SCHEDULE_RULES,
  type ScheduleDateRange,
  type ScheduleRule,
  type ScheduleSettings,
} from './records'

const MAX_TITLE = 100
const MAX_TARGET_ID = 150
const USUAL_PRIORITY = 5

type Values = Readonly<Record<string, unknown>>

const dateOf = (value: unknown) => (isDate(value) ? value : '')

const isRange = (value: unknown): value is ScheduleDateRange =>
  isRecord(value) && isDate(value.start) && isDate(value.end) && value.start <= value.end

/** The usable ranges, each once. */
function normalizeRanges(value: unknown): ScheduleDateRange[] {
  if (!Array.isArray(value)) return []
  const ranges = value.slice(0, MAX_SCHEDULE_RANGES).filter(isRange)
  return [...new Map(ranges.map(({ start, end }) => [`${start} ${end}`, { start, end }])).values()]
}

/** 1 to 10; of two plans at one time the higher one wins. */
function normalizePriority(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value)
    ? clamp(Math.round(value), 1, 10)
    : USUAL_PRIORITY
}

const choose = <T extends string>(value: unknown, usual: T, ...others: T[]): T =>
  others.find((other) => other === value) ?? usual

const isTime = (value: unknown): value is string =>
  typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d:[0-5]\d$/.test(value)

const targetId = (value: unknown) => (typeof value === 'string' ? value.slice(0, MAX_TARGET_ID) : '')

function weekdaysOf(value: unknown): number[] {
  if (!Array.isArray(value)) return [1, 2, 3, 4, 5]
  return [...new Set(value)].filter((day) => Number.isInteger(day) && day >= 0 && day <= 6)
}

/** Whether it is certain on which days the rule must not run: a lost closure would start music in an empty house. */
function hasSafeDates({ validFrom, validUntil, excludeDates }: Values): boolean {
  if ([validFrom, validUntil].some((limit) => limit && !isDate(limit))) return false
  if (excludeDates === undefined) return true
  return (
    Array.isArray(excludeDates) && excludeDates.length <= MAX_SCHEDULE_RANGES && excludeDates.every(isRange)
  )
}

function normalizeRule(given: Values & { readonly id: string }): ScheduleRule {
  const includeDates = normalizeRanges(given.includeDates)
  const excludeDates = normalizeRanges(given.excludeDates)
  const validFrom = dateOf(given.validFrom)
  const validUntil = dateOf(given.validUntil)
  const mode = choose(given.mode, 'single', 'sequence', 'loop')
  return {
    id: given.id,
    title: cutText(given.title ? String(given.title) : '定时播放', MAX_TITLE),
    enabled: given.enabled === true && isTime(given.time) && hasSafeDates(given),
    time: isTime(given.time) ? given.time : '09:00:00',
    repeat: choose(given.repeat, 'daily', 'weekly', 'once', 'workday', 'restday', 'holiday'),
    weekdays: weekdaysOf(given.weekdays),
    date: dateOf(given.date),
    ...(includeDates.length > 0 && { includeDates }),
    ...(excludeDates.length > 0 && { excludeDates }),
    ...(validFrom && { validFrom }),
    ...(validUntil && { validUntil }),
    projectId: targetId(given.projectId),
    trackId: mode === 'single' ? targetId(given.trackId) : '',
    mode,
    priority: normalizePriority(given.priority),
    categoryId: targetId(given.categoryId),
    conflict: choose(given.conflict, 'skip', 'replace'),
  }
}

const hasId = (rule: unknown): rule is Values & { readonly id: string } =>
  isRecord(rule) && typeof rule.id === 'string' && /^[A-Za-z0-9_-]{1,100}$/.test(rule.id)

const made = new WeakSet<object>()
const isMade = (rule: object): rule is ScheduleRule => made.has(rule)

/** A rule that was made here comes back as it is, and with it what others have worked out of its record. */
function ruleOf(given: Values & { readonly id: string }): ScheduleRule {
  if (isMade(given)) return given
  const rule = normalizeRule(given)
  made.add(rule)
  return rule
}

/** A complete document out of any value. A rule whose days are in doubt stays in it, switched off. */
export function normalizeSchedule(value: unknown): ScheduleSettings {
  const { enabled, rules } = isRecord(value) ? value : {}
  const kept = new Map<string, ScheduleRule>()
  for (const rule of Array.isArray(rules) ? rules.slice(0, MAX_SCHEDULE_RULES) : []) {
    if (hasId(rule) && !kept.has(rule.id)) kept.set(rule.id, ruleOf(rule))
  }
  return { enabled: enabled === true, rules: [...kept.values()] }
}
