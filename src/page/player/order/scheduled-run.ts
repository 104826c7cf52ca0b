import { observable } from '#shared/observable'
import { advanceScheduleSnapshot, scheduleTrackSeconds } from '#shared/schedule/targets'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { PlayerCore } from '../core/core'
import { tracksById } from '../core/library-index'
import type { Command } from '../core/moments'
import type { ScheduledRunOps } from '../core/ops'
import type { PlayerState, ScheduledRun } from '../core/state'
import type { Player } from '../player'

/** The card belongs to the hall: nobody has marked it for the ears, or there is certainly no output for them. */
export const isForMain = (
  { monitorSettings, monitorSettingsReady }: Pick<PlayerState, 'monitorSettings' | 'monitorSettingsReady'>,
  { monitorOutput }: AudioTrack,
): boolean => !monitorOutput || (monitorSettingsReady && !monitorSettings.enabled)

export const canBePlanned = ({ ops }: Pick<Player, 'ops'>, track: AudioTrack): boolean =>
  ops.canPlay(track) && scheduleTrackSeconds(track) !== null

/** Somebody else takes over the main output: what a plan plays there, or is about to play, is over. */
export function endsSchedule({ by, kind, cards }: Command, currentId?: string): boolean {
  if (by === 'schedule' || by === 'marker') return false
  if (kind === 'stop all') return true
  // All other commands lead to one of these, or leave the sound to the plan.
  const takesOver = kind === 'start' || kind === 'group' || kind === 'stop'
  return takesOver && cards.some(({ id, bus }) => bus === 'main' || id === currentId)
}

/** What follows a card in the run, out of the library as it is at this moment. */
export function nextOfRun(
  core: PlayerCore,
  { snapshot }: ScheduledRun,
  finishedId: string,
  broken: ReadonlySet<string>,
): AudioTrack | undefined {
  const tracks = tracksById(core.library.project(snapshot.projectId)?.tracks ?? [])
  const isNext = (id: string) => {
    const track = tracks.get(id)
    if (!track || !isAudioTrack(track) || broken.has(id)) return false
    const isFree = !core.guards.start(track, 'request', 'schedule')
    return isFree && isForMain(core.store.get(), track) && canBePlanned(core, track)
  }
  const next = tracks.get(advanceScheduleSnapshot(snapshot, finishedId, isNext) ?? '')
  return next && isAudioTrack(next) ? next : undefined
}

/** The cards that a plan plays one after the other, out of a list that was fixed when it started. */
export function createScheduledRun(core: PlayerCore): ScheduledRunOps {
  const { store, library, guards, moments, capacity, ops } = core
  const current = () => store.get().scheduledRun

  /** Its own loop rests meanwhile, or nothing would ever follow it. */
  const passedThrough = () => {
    const run = current()
    return run && run.snapshot.mode !== 'single' ? run.currentId : null
  }
  const told = observable(passedThrough())
  guards.add({ loops: ({ id }) => (id === passedThrough() ? false : undefined) }, [told])
  store.watch(passedThrough, (id) => told.set(id))

  moments.on('command', (command) => {
    const run = current()
    if (run && endsSchedule(command, run.currentId)) ops.cancelScheduledRun()
  })
  store.repair((before) => {
    const run = current()
    if (!run || store.get().projects === before.projects) return
    const project = library.project(run.snapshot.projectId)
    if (!project || !tracksById(project.tracks).has(run.currentId)) ops.cancelScheduledRun()
  })

  return {
    cancelScheduledRun: () => store.set({ scheduledRun: null }),

    isMainOutputInUse: (exceptId) =>
      ops.readDecks().some(({ bus, phase }) => bus === 'main' && phase !== 'silent') ||
      capacity.isReserved('main', exceptId),

    async startScheduledRun(run, startAllowed) {
      const track = library.track(run.currentId)
      if (!track) return 'withdrawn'
      if (ops.isMainOutputInUse()) ops.stopMainForSchedule()
      store.set({ scheduledRun: run })
      const isCurrent = () => current()?.snapshot === run.snapshot
      const outcome = await ops.playCue(track, {
        kind: 'automatic',
        by: 'schedule',
        startAllowed: () => isCurrent() && startAllowed(),
      })
      if (outcome !== 'sounding' && isCurrent()) ops.cancelScheduledRun()
      return outcome
    },
  }
}
