import type { Track } from '#shared/show/records'
import type { Player } from '../../player/player'
import { t } from '../../text/i18n'

/** What the boards around the stage show; the same record until something in it changes. */
export interface MonitorSnapshot {
  /** The card that leads the main output. */
  readonly track: Track | null
  readonly isPlaying: boolean
  readonly projectName: string
  readonly nextTitle: string
  /** A source text when it is no device's own name. */
  readonly outputName: string
  readonly timecode: string
  readonly timecodeActive: boolean
  /** How many cards are heard on the main output. */
  readonly activeCount: number
}

export function createMonitorSnapshot({
  store,
  library,
  derived,
  outputs,
  ops,
}: Player): () => MonitorSnapshot {
  let last: MonitorSnapshot | null = null
  return () => {
    const { playingId, playingIds, outputDeviceId } = store.get()
    const track = library.track(playingId) ?? null
    const output = outputs.list.get().find(({ deviceId }) => deviceId === outputDeviceId)
    const { title, stops } = derived.comingCard()
    const next: MonitorSnapshot = {
      track,
      isPlaying: playingId !== null && playingIds.includes(playingId),
      projectName: (library.projectOf(playingId) ?? library.activeProject())?.name ?? '',
      nextTitle: stops ? t('本次播放结束后停止') : title,
      outputName: output?.label ?? '系统默认输出',
      timecode: '',
      timecodeActive: false,
      activeCount: playingIds.filter((id) => ops.deckOutputBus(id) === 'main').length,
    }
    const fields = Object.keys(next) as (keyof MonitorSnapshot)[]
    if (!last || fields.some((field) => next[field] !== last![field])) last = next
    return last
  }
}
