import type { Stop } from '#shared/scope'
import type { PageEnv } from '../env'

const INTERVAL_MS = 60_000
const REQUEST_MS = 1000

export interface MediaCollectionScheduler {
  /** A run soon: one second from now, or after the run that is going on. */
  request(): void
  dispose(): void
}

/** Runs the housekeeping once a minute, and soon after somebody asked for it. */
export function createMediaCollectionScheduler(
  env: Pick<PageEnv, 'now' | 'timer'>,
  collect: () => Promise<void>,
): MediaCollectionScheduler {
  let timer: { due: number; stop: Stop } | null = null
  let running = false
  let requested = false
  let disposed = false

  function schedule(delay: number): void {
    const due = env.now() + delay
    if (disposed || (timer && timer.due <= due)) return
    timer?.stop()
    timer = { due, stop: env.timer(delay, run) }
  }

  async function run(): Promise<void> {
    timer = null
    running = true
    requested = false
    // A run that failed is tried again with the next one.
    await collect().catch(() => {})
    running = false
    schedule(requested ? REQUEST_MS : INTERVAL_MS)
  }

  schedule(INTERVAL_MS)
  return {
    request() {
      if (running) requested = true
      else schedule(REQUEST_MS)
    },
    dispose() {
      disposed = true
      timer?.stop()
    },
  }
}
