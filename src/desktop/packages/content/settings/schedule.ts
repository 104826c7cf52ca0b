import { randomUUID } from 'node:crypto'
import type { ScheduleRule, ScheduleSettings } from '#shared/schedule/records'
import { isAudioTrack, type Project } from '#shared/show/records'

/** The rule with its category, or nothing when these shows don't have what it starts. */
function targeted(rule: ScheduleRule, shows: ReadonlyMap<string, Project>): ScheduleRule | undefined {
  const { projectId, trackId, mode } = rule
  const show = shows.get(projectId)
  const isSingle = mode === 'single'
  const card = isSingle && show?.tracks.find(({ id }) => id === trackId)
  if (isSingle && (!card || !isAudioTrack(card))) return undefined
  const categoryId = rule.categoryId || (card ? card.categoryId : '')
  const isThere = show?.categories.some(({ id }) => id === categoryId)
  return isThere && (!card || card.categoryId === categoryId) ? { ...rule, categoryId } : undefined
}

/** The schedule with the rules that start something in these shows. */
export function filterSchedule(schedule: ScheduleSettings, projects: readonly Project[]): ScheduleSettings {
  const shows = new Map(projects.map((project) => [project.id, project]))
  return { ...schedule, rules: schedule.rules.flatMap((rule) => targeted(rule, shows) ?? []) }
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
