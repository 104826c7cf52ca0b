import { addDays, isDate, localDate } from './dates'
import { compareStarts, hasTarget, occurrence, type ScheduleOccurrence } from './days'
import { adjacentOccurrence } from './next'
import type { ScheduleRule, ScheduleSettings } from './records'
import type { ScheduleEstimate } from './targets'

const PREVIEWED_DAYS = 7

/** Two rules of which one would still play when the other starts. */
export interface ScheduleConflict {
  /** In the order of their identifiers; the same one twice for a rule that outlasts its own next start. */
  readonly firstRuleId: string
  readonly secondRuleId: string
  /** The first moment at which both play. */
  readonly at: number
  /** The one that plays on. */
  readonly winnerRuleId: string
  readonly samePriority: boolean
}

export interface ScheduleConflictPreview {
  readonly from: number
  readonly until: number
  /** Days of rules that run once, however far away. */
  readonly onceDates: readonly string[]
  readonly conflicts: readonly ScheduleConflict[]
  /** Switched on, and without anything to play. */
  readonly unavailableRuleIds: readonly string[]
  /** Switched on, and without any day to run. */
  readonly unscheduledRuleIds: readonly string[]
}

/** What is worked out of one rule. It is kept by the rule's record, so that an edit costs what one rule costs. */
interface Plan {
  readonly rule: ScheduleRule
  readonly moment: number
  /** In milliseconds; without end for a loop. */
  readonly length: number
  /** Those that sound after the moment and start within the preview. */
  readonly starts: readonly ScheduleOccurrence[]
  /** By the record of the other rule. */
  readonly conflicts: WeakMap<Plan, { readonly found: ScheduleConflict | null }>
}

function startsOf(rule: ScheduleRule, length: number, moment: number, until: number): ScheduleOccurrence[] {
  const isOnce = rule.repeat === 'once'
  const started = isOnce ? occurrence(rule, rule.date) : adjacentOccurrence(rule, moment, -1)
  const starts = started && started.at + length > moment ? [started] : []
  for (let day = 0; day <= PREVIEWED_DAYS && !isOnce; day += 1) {
    const start = occurrence(rule, addDays(localDate(moment), day))
    if (!start || start.at <= moment || start.at >= until) continue
    starts.push(start)
    // One that never ends meets everything with its first start already.
    if (length === Number.POSITIVE_INFINITY) break
  }
  return starts
}

const plans = new WeakMap<ScheduleRule, Plan>()

function planOf(rule: ScheduleRule, length: number, moment: number, until: number): Plan {
  const known = plans.get(rule)
  if (known?.moment === moment && known.length === length) return known
  const starts = startsOf(rule, length, moment, until)
  const plan = { rule, moment, length, starts, conflicts: new WeakMap() }
  plans.set(rule, plan)
  return plan
}

/** The starts that can meet the other plan: around a single day, which may lie years ahead, also those beside it. */
function startsBeside(plan: Plan, { rule, starts }: Plan): readonly ScheduleOccurrence[] {
  const [once] = starts
  if (rule.repeat !== 'once' || plan.rule.repeat === 'once' || !once) return plan.starts
  const anchor = Math.max(plan.moment, once.at)
  const around = ([-1, 1] as const).flatMap((side) => adjacentOccurrence(plan.rule, anchor, side) ?? [])
  return [...plan.starts, ...around]
}

function findConflict(a: Plan, b: Plan): ScheduleConflict | null {
  let found: ScheduleConflict | null = null
  for (const first of startsBeside(a, b)) {
    for (const second of startsBeside(b, a)) {
      const at = Math.max(a.moment, first.at, second.at)
      const end = Math.min(first.at + a.length, second.at + b.length)
      if (first.key === second.key || at >= end || (found && found.at <= at)) continue
      const samePriority = a.rule.priority === b.rule.priority
      const higher = a.rule.priority > b.rule.priority ? a : b
      const earlier = compareStarts(first, second) < 0 ? a : b
      found = {
        firstRuleId: a.rule.id,
        secondRuleId: b.rule.id,
        at,
        winnerRuleId: (samePriority ? earlier : higher).rule.id,
        samePriority,
      }
    }
  }
  return found
}

function conflictOf(a: Plan, b: Plan): ScheduleConflict | null {
  const known = a.conflicts.get(b)
  if (known) return known.found
  const found = findConflict(a, b)
  a.conflicts.set(b, { found })
  return found
}

/**
 * Which rules would play at the same time, from this moment on for seven days. It supposes that everything starts and
 * that nobody stops anything; the master switch doesn't matter.
 */
export function previewScheduleConflicts(
  settings: ScheduleSettings,
  estimates: ReadonlyMap<string, ScheduleEstimate>,
  moment: number,
): ScheduleConflictPreview {
  const until = new Date(moment)
  until.setDate(until.getDate() + PREVIEWED_DAYS)
  const unavailableRuleIds: string[] = []
  const unscheduledRuleIds: string[] = []
  const onceDates = new Set<string>()
  const usable: Plan[] = []

  for (const rule of settings.rules.filter(({ enabled }) => enabled)) {
    const estimate = estimates.get(rule.id)
    if (!estimate?.cycleSeconds || !hasTarget(rule)) {
      unavailableRuleIds.push(rule.id)
      continue
    }
    const length = estimate.continuous ? Number.POSITIVE_INFINITY : estimate.cycleSeconds * 1000
    const hasDays =
      rule.repeat === 'once'
        ? isDate(rule.date) && occurrence(rule, rule.date) !== null
        : rule.repeat !== 'weekly' || rule.weekdays.length > 0 || rule.includeDates !== undefined
    if (!hasDays) {
      unscheduledRuleIds.push(rule.id)
      continue
    }
    const plan = planOf(rule, length, moment, until.getTime())
    if (rule.repeat === 'once' && plan.starts.some(({ at }) => at >= moment)) onceDates.add(rule.date)
    usable.push(plan)
  }

  usable.sort((a, b) => (a.rule.id < b.rule.id ? -1 : 1))
  const conflicts = usable
    .flatMap((plan, at) => usable.slice(at).flatMap((other) => conflictOf(plan, other) ?? []))
    .sort((a, b) => a.at - b.at)
  return {
    from: moment,
    until: until.getTime(),
    onceDates: [...onceDates].sort(),
    conflicts,
    unavailableRuleIds,
    unscheduledRuleIds,
  }
}
