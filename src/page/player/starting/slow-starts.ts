import type { Stop } from '#shared/scope'
import type { PlayerBase } from '../core/core'

/** A quicker start is heard before anybody could read of it. */
const TOLD_AFTER_MS = 300

/** Lets cards say that they are being started when that takes a while: nobody should have to press again. */
export function createSlowStarts({ env, store, scope }: Pick<PlayerBase, 'env' | 'store' | 'scope'>) {
  let waiting: Stop | null = null
  let startingIds: readonly string[] = []

  function tell(): void {
    stopWaiting()
    store.set({ startingIds })
  }

  function stopWaiting(): void {
    waiting?.()
    waiting = null
  }
  scope.add(stopWaiting)

  /** To be called with all cards that are on their way to their output, whenever these change. */
  return (ids: readonly string[]): void => {
    startingIds = ids
    if (scope.ended) return
    if (store.get().startingIds.length > 0) tell()
    else if (ids.length === 0) stopWaiting()
    else waiting ??= env.timer(TOLD_AFTER_MS, tell)
  }
}
