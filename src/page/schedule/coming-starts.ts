import { compareStarts } from '#shared/schedule/days'
import { nextSchedule } from '#shared/schedule/next'
import type { ScheduleRule, ScheduleSettings } from '#shared/schedule/records'
import { scheduleTarget, scheduleTrackSeconds } from '#shared/schedule/targets'
import type { AudioTrack, Project } from '#shared/show/records'
import { durationClock } from '#shared/text/time'

/** The card that the plan would start, out of those that can play in the hall. */
export const firstPlannedCard = (
  rule: ScheduleRule,
  projects: readonly Project[],
  isForMain: (track: AudioTrack) => boolean,
): AudioTrack | undefined =>
  scheduleTarget(rule, projects)?.tracks.find(
    (track) => isForMain(track) && scheduleTrackSeconds(track) !== null,
  )

/** The plans that will start something. */
export const countdownScheduleRules = (
  { enabled, rules }: ScheduleSettings,
  projects: readonly Project[],
  isForMain: (track: AudioTrack) => boolean,
): readonly ScheduleRule[] =>
  enabled ? rules.filter((rule) => rule.enabled && firstPlannedCard(rule, projects, isForMain)) : []

interface PlannedStart {
  readonly rule: ScheduleRule
  readonly at: number
}

/** The next start of them all. What began until `claimedThrough` has been started already. */
export function nextPlannedStart(
  rules: readonly ScheduleRule[],
  moment: number,
  claimedThrough: number,
): PlannedStart | null {
  const starts = rules.flatMap((rule) => {
    const at = nextSchedule(rule, Math.max(moment, claimedThrough))
    return at === null ? [] : [{ rule, at }]
  })
  return starts.sort(compareStarts)[0] ?? null
}

/** "1d 02:03:04"; the last second counts as long as it lasts. */
export function scheduleCountdownText(at: number, now: number): string {
  const seconds = Math.max(0, Math.ceil((at - now) / 1000))
  const days = Math.floor(seconds / 86_400)
  return `${days > 0 ? `${days}d ` : ''}${durationClock(seconds % 86_400)}`
}
