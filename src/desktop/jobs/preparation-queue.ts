import { abortError } from './cancellation'
import { MediaError } from './errors'

export interface PreparationOptions {
  signal?: AbortSignal
  /** Read while the job waits; a larger value goes first, without one a job counts 1. */
  priority?: () => number
  /** While it answers true the job is refused: its caller tries again later. */
  shouldDefer?: () => boolean
}

interface WaitingJob extends PreparationOptions {
  start: () => Promise<void>
  refuse: (error: Error) => void
}

export const deferredError = () => new MediaError('后台音频准备已暂缓', 'preparation_deferred')

/**
 * The one place in which FFmpeg works, job after job. Background jobs don't wait here for the music
 * to end: they would keep the places of checks that the operator needs now.
 */
export class AudioPreparationQueue {
  #waiting: WaitingJob[] = []
  #running = false

  enqueue<T>(job: () => Promise<T>, options: PreparationOptions = {}): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      if (options.signal?.aborted) return reject(abortError(options.signal))
      if (options.shouldDefer?.()) return reject(deferredError())
      const leave = () => {
        this.#remove(waiting)
        waiting.refuse(abortError(options.signal))
      }
      const stopWatching = () => options.signal?.removeEventListener('abort', leave)
      const waiting: WaitingJob = {
        ...options,
        start: () => {
          stopWatching()
          return Promise.resolve().then(job).then(resolve, reject)
        },
        refuse: (error) => {
          stopWatching()
          reject(error)
        },
      }
      options.signal?.addEventListener('abort', leave, { once: true })
      this.#waiting.push(waiting)
      this.#next()
    })
  }

  /** Refuses the jobs that have to give way now; called when the page reports sound. */
  yieldToPlayback(): void {
    for (const job of [...this.#waiting]) {
      if (!job.shouldDefer?.()) continue
      this.#remove(job)
      job.refuse(deferredError())
    }
  }

  #remove(job: WaitingJob): void {
    const at = this.#waiting.indexOf(job)
    if (at >= 0) this.#waiting.splice(at, 1)
  }

  #next(): void {
    if (this.#running) return
    this.yieldToPlayback()
    let first: WaitingJob | undefined
    let highest = Number.NEGATIVE_INFINITY
    for (const job of this.#waiting) {
      const priority = job.priority?.() ?? 1
      if (priority > highest) {
        highest = priority
        first = job
      }
    }
    if (!first) return
    this.#remove(first)
    this.#running = true
    void first.start().finally(() => {
      this.#running = false
      this.#next()
    })
  }
}
