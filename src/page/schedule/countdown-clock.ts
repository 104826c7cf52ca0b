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

interface NextStart {
  readonly rule: ScheduleRule
  readonly at: number
}

/** Knows which plan comes next, and searches the calendar only when a start has passed or a clock went back. */
export class ScheduleCountdownClock {
  readonly #rules: readonly ScheduleRule[]
  #coming: readonly NextStart[] | null = null
  #lastMoment = 0
  #lastClaimed = 0

  constructor(rules: readonly ScheduleRule[]) {
    this.#rules = rules
  }

  /** `claimedThrough`: what starts until then has been started already. */
  next(moment: number, claimedThrough = 0): NextStart | null {
    const anchor = Math.max(moment, claimedThrough)
    const wentBack = moment < this.#lastMoment || claimedThrough < this.#lastClaimed
    this.#lastMoment = moment
    this.#lastClaimed = claimedThrough
    const known = wentBack ? null : this.#coming
    if (known && !(known[0] && known[0].at <= anchor)) return known[0] ?? null
    const search = (rule: ScheduleRule) => {
      const at = nextSchedule(rule, anchor)
      return at === null ? [] : [{ rule, at }]
    }
    const coming = known
      ? known.flatMap((start) => (start.at <= anchor ? search(start.rule) : [start]))
      : this.#rules.flatMap(search)
    this.#coming = coming.sort(compareStarts)
    return this.#coming[0] ?? null
  }
}

/** "1d 02:03:04"; the last second counts as long as it lasts. */
export function scheduleCountdownText(at: number, now: number): string {
  const seconds = Math.max(0, Math.ceil((at - now) / 1000))
  const days = Math.floor(seconds / 86_400)
  return `${days > 0 ? `${days}d ` : ''}${durationClock(seconds % 86_400)}`
}
