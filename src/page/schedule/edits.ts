import { localDate } from '#shared/schedule/dates'
import type { ScheduleDateRange, ScheduleRule, ScheduleSettings } from '#shared/schedule/records'
import { scheduleTrackSeconds } from '#shared/schedule/targets'
import { navigationAudioQueue } from '#shared/show/order/order'
import type { Project } from '#shared/show/records'

export type RulePatch = Partial<ScheduleRule>

export const withRule = (plans: ScheduleSettings, id: string, patch: RulePatch): ScheduleSettings => ({
  ...plans,
  rules: plans.rules.map((rule) => (rule.id === id ? { ...rule, ...patch } : rule)),
})

export const withoutRule = (plans: ScheduleSettings, id: string): ScheduleSettings => ({
  ...plans,
  rules: plans.rules.filter((rule) => rule.id !== id),
})

/** What a plan starts after show, category or mode were chosen: for a single card the first that can play. */
export function chooseTarget(
  project: Project | undefined,
  categoryId: string,
  mode: ScheduleRule['mode'],
): Pick<ScheduleRule, 'projectId' | 'categoryId' | 'trackId' | 'mode'> {
  const cards = project && mode === 'single' ? navigationAudioQueue(project, categoryId) : []
  const trackId = cards.find((card) => scheduleTrackSeconds(card) !== null)?.id ?? ''
  return { projectId: project?.id ?? '', categoryId, trackId, mode }
}

export const firstCategory = (project: Project | undefined) => project?.categories[0]?.id ?? ''

/** Every day at nine, switched off until the operator has looked at it. */
export function newRule(title: string, project: Project | undefined, now: number): ScheduleRule {
  return {
    id: crypto.randomUUID(),
    title,
    enabled: false,
    time: '09:00:00',
    repeat: 'daily',
    weekdays: [1, 2, 3, 4, 5],
    date: localDate(now),
    ...chooseTarget(project, firstCategory(project), 'single'),
    priority: 5,
    conflict: 'skip',
  }
}

/** The range with another first or last day; the other end goes along where it would lie on the wrong side. */
export function movedRange(
  range: ScheduleDateRange,
  end: keyof ScheduleDateRange,
  date: string,
): ScheduleDateRange {
  const moved = { ...range, [end]: date }
  return moved.start <= moved.end ? moved : { start: date, end: date }
}

export const toggledDay = (weekdays: readonly number[], day: number) =>
  weekdays.includes(day) ? weekdays.filter((other) => other !== day) : [...weekdays, day]
