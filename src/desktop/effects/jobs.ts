/*
 * Sends audio jobs through one serial queue and keeps an abort controller for each, from the
 * request until the job has settled. Cancelling only signals the job; its entry stays, and counts
 * as active, until the run has ended.
 */
import { randomUUID } from 'node:crypto'
import { audioError } from '../jobs/errors'
import { queuedImportWork } from '../jobs/queued-work'
import { SerialQueue } from '../storage/serial-queue'

const isJobId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,100}$/.test(value)

/** One job at a time, in the order of the requests. Waiting or running, each can be cancelled by its name. */
export class AudioJobs {
  readonly #queue = new SerialQueue()
  readonly #jobs = new Map<string, AbortController>()
  #disposed = false

  /** Some job waits or runs. */
  get active(): boolean {
    return this.#jobs.size > 0
  }

  async run<T>(jobId: unknown, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
    if (this.#disposed) throw audioError('音频处理组件已关闭')
    // A missing or malformed id is replaced by a random one. The caller does not learn it, so only
    // cancelAll can reach such a job.
    const id = isJobId(jobId) ? jobId : randomUUID()
    // A second entry under the same id would replace the first controller, and the first job could
    // no longer be cancelled.
    if (this.#jobs.has(id)) throw audioError('同一个音频处理任务正在进行')
    const job = new AbortController()
    this.#jobs.set(id, job)
    try {
      return await queuedImportWork(this.#queue, () => work(job.signal), job.signal)
    } catch (error) {
      // After an abort any failure counts as the cancellation, with the original error passed
      // along. A job that still succeeds returns its result.
      throw job.signal.aborted ? audioError('已取消音频处理', 'import_canceled', error) : error
    } finally {
      this.#jobs.delete(id)
    }
  }

  cancel(jobId: string): boolean {
    const job = this.#jobs.get(jobId)
    job?.abort()
    return job !== undefined
  }

  cancelAll(): void {
    for (const job of this.#jobs.values()) job.abort()
  }

  /**
   * The flag comes first, so no new job can get in once the others are aborted; it is never reset.
   */
  dispose(): void {
    this.#disposed = true
    this.cancelAll()
  }
}
