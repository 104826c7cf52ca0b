import type { Session } from '../browser/connection'

const BEAT_MS = 10_000

/** Asks the page now and then for a sign of life, and tells once when it misses a whole beat. */
export function watchHeartbeat(session: Session, missed: () => void): () => void {
  let waiting = false
  let told = false
  const timer = setInterval(() => {
    if (waiting) {
      if (!told) missed()
      told = true
      return
    }
    waiting = true
    session.call('Runtime.evaluate', { expression: '0' }).then(
      () => {
        waiting = false
        told = false
      },
      // A page that has gone says so by other means.
      () => clearInterval(timer),
    )
  }, BEAT_MS).unref()
  return () => clearInterval(timer)
}
