import type { Observable } from '#shared/observable'
import { Scope, type Stop } from '#shared/scope'
import type { Track } from '#shared/show/records'
import type { Player } from '../../player/player'
import { defaultName, t } from '../../text/i18n'
import type { Timecode } from '../../timecode/timecode'

/** What the boards around the stage show; the same record until something in it changes. */
export interface MonitorSnapshot {
  /** The card that leads the main output. */
  readonly track: Track | null
  readonly isPlaying: boolean
  readonly projectName: string
  readonly nextTitle: string
  /** A source text when it is no device's own name. */
  readonly outputName: string
  readonly timecodeActive: boolean
  /** How many cards are heard on the main output. */
  readonly activeCount: number
}

export function createMonitorSnapshot(
  player: Player,
  timecode: Pick<Timecode, 'running'>,
): Observable<MonitorSnapshot> {
  const { env, store, library, derived, outputs, ops } = player
  let last: MonitorSnapshot | null = null

  return {
    get() {
      const { playingId, playingIds, outputDeviceId } = store.get()
      const output = outputs.list.get().find(({ deviceId }) => deviceId === outputDeviceId)
      const { title, stops } = derived.comingCard()
      const heard = derived.hall()
      const next: MonitorSnapshot = {
        // The host's new show may lack what a follower still plays.
        track: library.track(playingId) ?? (heard?.id === playingId ? heard : null),
        isPlaying: playingId !== null && playingIds.includes(playingId),
        projectName: defaultName((library.projectOf(playingId) ?? library.activeProject())?.name ?? ''),
        nextTitle: stops ? t('本次播放结束后停止') : title,
        outputName: output?.label ?? '系统默认输出',
        timecodeActive: timecode.running.get(),
        activeCount: playingIds.filter((id) => ops.deckOutputBus(id) === 'main').length,
      }
      const fields = Object.keys(next) as (keyof MonitorSnapshot)[]
      if (!last || fields.some((field) => next[field] !== last![field])) last = next
      return last
    },

    /** Tells a task later, and never waits for a frame: none comes while the main window is minimised or covered. */
    subscribe(changed) {
      const scope = new Scope()
      let stopTimer: Stop | null = null
      const tellSoon = () => {
        stopTimer ??= env.timer(0, () => {
          stopTimer = null
          changed()
        })
      }
      scope.add(store.watch((state) => state, tellSoon))
      scope.add(outputs.list.subscribe(tellSoon))
      scope.add(timecode.running.subscribe(tellSoon))
      scope.add(() => stopTimer?.())
      return () => scope.dispose()
    },
  }
}
