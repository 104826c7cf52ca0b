import type { Stop } from '#shared/scope'
import type { PageEnv } from './env'

export interface LatestValueWriterOptions<Value, Result> {
  write(value: Value): Promise<Result>
  onResult(result: Result): void
  onError(error: unknown): void
  now: PageEnv['now']
  timer: PageEnv['timer']
  intervalMs?: number
}

export interface LatestValueWriter<Value> {
  enqueue(value: Value): void
  /** A write is in flight, or a value waits. */
  hasPending(): boolean
  /** Completes when nothing is left to write, whatever became of the last write. */
  whenIdle(): Promise<void>
  dispose(): void
}

/**
 * Keeps one write running at most and remembers only the newest value. An answer counts only while no
 * newer value has been asked for.
 */
export function createLatestValueWriter<Value, Result>({
  write,
  onResult,
  onError,
  now,
  timer,
  intervalMs = 120,
}: LatestValueWriterOptions<Value, Result>): LatestValueWriter<Value> {
  let waiting: { value: Value; version: number } | null = null
  let version = 0
  let lastStart = Number.NEGATIVE_INFINITY
  let inFlight = false
  let disposed = false
  let stopTimer: Stop | null = null
  const idle = new Set<() => void>()

  const hasPending = () => inFlight || waiting !== null
  function tellIdle(): void {
    if (hasPending()) return
    for (const tell of idle) tell()
    idle.clear()
  }

  function schedule(): void {
    if (disposed || inFlight || stopTimer || !waiting) return
    const delay = lastStart + intervalMs - now()
    if (delay <= 0) {
      void flush()
      return
    }
    stopTimer = timer(delay, () => {
      stopTimer = null
      void flush()
    })
  }

  async function flush(): Promise<void> {
    const job = waiting
    if (disposed || inFlight || !job) return
    waiting = null
    inFlight = true
    lastStart = now()
    const current = () => !disposed && job.version === version
    try {
      const result = await write(job.value)
      if (current()) onResult(result)
    } catch (error) {
      if (current()) onError(error)
    } finally {
      inFlight = false
      schedule()
      tellIdle()
    }
  }

  return {
    enqueue(value) {
      if (disposed) return
      version += 1
      waiting = { value, version }
      schedule()
    },
    hasPending,
    whenIdle: () =>
      new Promise((resolve) => {
        idle.add(resolve)
        tellIdle()
      }),
    dispose() {
      disposed = true
      waiting = null
      stopTimer?.()
      stopTimer = null
      tellIdle()
    },
  }
}
