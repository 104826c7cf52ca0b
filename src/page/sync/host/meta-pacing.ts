import type { SyncMeta } from '#shared/sync/frames'

/** What nobody changes is told again now and then. */
const META_MS = 1000

/** Selection, volume and switches go along when they or their listeners have changed, and once a second for whoever missed them. */
export function createMetaPacing() {
  let last = { text: '', at: 0 }
  return {
    isDue(meta: SyncMeta, listeners: object, isSettled: boolean, now: number): boolean {
      const text = JSON.stringify([meta, listeners])
      if (isSettled && text === last.text && now - last.at < META_MS) return false
      last = { text, at: now }
      return true
    },
  }
}
