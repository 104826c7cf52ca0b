import { randomUUID } from 'node:crypto'
import type { ScheduleSettings } from '#shared/schedule/records'
import { scheduleTarget } from '#shared/schedule/targets'
import type { Project } from '#shared/show/records'

/** The schedule with the rules that start something in these shows, each with its category. */
export function filterSchedule(schedule: ScheduleSettings, projects: readonly Project[]): ScheduleSettings {
  const rules = schedule.rules.flatMap((rule) => {
    const target = scheduleTarget(rule, projects)
    return target ? { ...rule, categoryId: target.category.id } : []
  })
  return { ...schedule, rules }
}

/** Shows of a package beside the shows that were made of them: all their lists stand in the same order. */
export interface ShowPairs {
  readonly source: readonly Project[]
  readonly imported: readonly Project[]
}

/** The schedule under new identifiers, pointing at the imported shows. */
export function remapSchedule(schedule: ScheduleSettings, { source, imported }: ShowPairs): ScheduleSettings {
  const rules = filterSchedule(schedule, source).rules.map((rule) => {
    const at = source.findIndex(({ id }) => id === rule.projectId)
    const from = source[at]!
    const to = imported[at]!
    const counterpart = (list: 'categories' | 'tracks', wanted: string) =>
      to[list][from[list].findIndex(({ id }) => id === wanted)]?.id ?? ''
    return {
      ...rule,
      id: `schedule-${randomUUID()}`,
      projectId: to.id,
      categoryId: counterpart('categories', rule.categoryId),
      trackId: rule.mode === 'single' ? counterpart('tracks', rule.trackId) : '',
    }
  })
  return { ...schedule, rules }
}
