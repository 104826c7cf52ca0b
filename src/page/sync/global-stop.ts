import type { GlobalStop, SyncStatus } from '#shared/sync/records'
import { clamp } from '#shared/values'
import type { Player } from '../player/player'
import type { SyncBridge } from './session'

const AGAIN_MS = 200
/** Seconds. */
const LONGEST_FADE = 30

const STOPPED_BY_PHONE = '手机停止了全部播放，本机已退出跟随'

/**
 * Hears when the operator stops everything. A follower leaves its host first; a host tells it to all others, again until it
 * was taken: a follower that comes later must not play what was stopped. Answers the newest stop.
 */
export function followStops(
  { env, following, moments, scope }: Player,
  bridge: SyncBridge | undefined,
  role: () => SyncStatus['role'],
  leave: (message?: string) => void,
): () => GlobalStop {
  let newest: GlobalStop = { revision: 0, fadeSeconds: 0 }

  function publish(stop: GlobalStop): void {
    bridge?.publishStopAll(stop).catch(() => {
      env.timer(AGAIN_MS, () => {
        if (stop === newest && role() === 'host' && !scope.ended) publish(stop)
      })
    })
  }

  scope.add(
    moments.on('command', (command) => {
      if (command.kind !== 'stop all' || command.by === 'sync') return
      if (following.on.get()) leave(command.by === 'phone' ? STOPPED_BY_PHONE : undefined)
      const fadeSeconds = clamp(command.fade ?? 0, 0, LONGEST_FADE)
      newest = { revision: newest.revision + 1, fadeSeconds }
      if (role() === 'host') publish(newest)
    }),
  )
  return () => newest
}
