import { playbackSeconds } from '../audio/playback-rate'
import { cueEnd, cueStart } from '../show/cue-range'
import { navigationAudioQueue } from '../show/order/order'
import { willPlay } from '../show/order/standby'
import { type AudioTrack, type Category, isAudioTrack, type Project, type Track } from '../show/records'
import { patched } from '../values'
import type { ScheduleRule, ScheduleSettings } from './records'

/** How long the card would play; null for one that can't. */
export function scheduleTrackSeconds(track: Track): number | null {
  if (!isAudioTrack(track) || !willPlay(track)) return null
  return playbackSeconds(cueEnd(track) - cueStart(track), track.playbackRate) || null
}

export interface ScheduleTarget {
  readonly project: Project
  readonly category: Category
  /** What the rule plays, in the order of the library: one card, or all music of the category. */
  readonly tracks: readonly AudioTrack[]
}

type Shows = readonly Project[]

/** Keeps what was worked out of a rule and its show as long as both are the same records: plans are edited by letters. */
function keptByRule<Result>(workOut: (rule: ScheduleRule, project: Project | undefined) => Result) {
  const kept = new WeakMap<ScheduleRule, { readonly project: Project | undefined; readonly result: Result }>()
  return (rule: ScheduleRule, projects: Shows): Result => {
    const project = projects.find(({ id }) => id === rule.projectId)
    const known = kept.get(rule)
    if (known && known.project === project) return known.result
    const result = workOut(rule, project)
    kept.set(rule, { project, result })
    return result
  }
}

/** What a rule starts in these shows; null when it isn't there any more. An older rule for a card has no category. */
export const scheduleTarget = keptByRule((rule, project): ScheduleTarget | null => {
  if (!project) return null
  const isSingle = rule.mode === 'single'
  const card = isSingle ? project.tracks.find(({ id }) => id === rule.trackId) : undefined
  const categoryId = rule.categoryId || card?.categoryId
  const category = project.categories.find(({ id }) => id === categoryId)
  if (!category) return null
  if (!isSingle) return { project, category, tracks: navigationAudioQueue(project, category.id) }
  if (!card || !isAudioTrack(card) || card.categoryId !== category.id) return null
  return { project, category, tracks: [card] }
})

/** How long a rule plays, as its cards are now. */
export interface ScheduleEstimate {
  /** Of one play; null when it has no end, or nothing plays. */
  readonly seconds: number | null
  /** Once through all cards; null when none can play. */
  readonly cycleSeconds: number | null
  readonly playableCount: number
  readonly excludedCount: number
  readonly continuous: boolean
}

export const estimateSchedule = keptByRule((rule, project): ScheduleEstimate => {
  const tracks = scheduleTarget(rule, project ? [project] : [])?.tracks ?? []
  const playable = tracks.flatMap((track) => scheduleTrackSeconds(track) ?? [])
  const cycleSeconds = playable.reduce((sum, seconds) => sum + seconds, 0) || null
  const repeats = rule.mode === 'loop' || (rule.mode === 'single' && tracks[0]?.loop === true)
  const continuous = cycleSeconds !== null && repeats
  return {
    seconds: continuous ? null : cycleSeconds,
    cycleSeconds,
    playableCount: playable.length,
    excludedCount: tracks.length - playable.length,
    continuous,
  }
})

/** The cards of a run, fixed when it starts. */
export interface ScheduleSnapshot {
  readonly projectId: string
  readonly categoryId: string
  readonly mode: ScheduleRule['mode']
  readonly trackIds: readonly string[]
}

/**
 * Cards that are still being checked take part when `takesPart` says so: a plan may be due right after the start of
 * the player. Null when nothing is left.
 */
export function createScheduleSnapshot(
  rule: ScheduleRule,
  projects: Shows,
  takesPart: (track: AudioTrack) => boolean = (track) => scheduleTrackSeconds(track) !== null,
): ScheduleSnapshot | null {
  const target = scheduleTarget(rule, projects)
  const trackIds = target?.tracks.filter(takesPart).map(({ id }) => id) ?? []
  if (!target || trackIds.length === 0) return null
  return { projectId: target.project.id, categoryId: target.category.id, mode: rule.mode, trackIds }
}

/** The card that follows in a run, passing over those that can't play; a loop begins again, also with the same card. */
export function advanceScheduleSnapshot(
  { mode, trackIds }: ScheduleSnapshot,
  finishedId: string,
  canPlay: (id: string) => boolean,
): string | null {
  const at = trackIds.indexOf(finishedId)
  if (mode === 'single' || at < 0) return null
  const following = trackIds.slice(at + 1)
  if (mode === 'loop') following.push(...trackIds.slice(0, at + 1))
  return following.find(canPlay) ?? null
}

/** The rule without the targets that are gone; it never gets others in their place. */
const reconciled = keptByRule((rule, project): ScheduleRule => {
  const card = rule.mode === 'single' ? project?.tracks.find(({ id }) => id === rule.trackId) : undefined
  const wanted = rule.categoryId || card?.categoryId
  const categoryId = project?.categories.find(({ id }) => id === wanted)?.id ?? ''
  const stays = card && isAudioTrack(card) && categoryId !== '' && card.categoryId === categoryId
  return patched(rule, { projectId: project?.id ?? '', categoryId, trackId: stays ? card.id : '' })
})

/** The very settings when every target is still there. */
export function reconcileScheduleTargets(settings: ScheduleSettings, projects: Shows): ScheduleSettings {
  const rules = settings.rules.map((rule) => reconciled(rule, projects))
  return rules.some((rule, at) => rule !== settings.rules[at]) ? { ...settings, rules } : settings
}
