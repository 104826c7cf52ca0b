import { abortable, throwIfAborted } from '../jobs/cancellation'
import type { Log } from '../storage/state-storage'
import { getLocale } from '../text/localization'
import type { Jobs } from './jobs'
import { ForeignProcess } from './process'

export interface ForeignWork {
  signal?: AbortSignal | undefined
  onProgress?: ((done: number) => void) | undefined
  /** The job leaves behind what may never end, and its process takes no other one. */
  once?: boolean
}

/**
 * Works with files that lie outside of our own folders. A network folder or a stick can stop answering at any moment:
 * whoever has a file of it open then stands still with every process that he starts, and so would the music.
 */
export interface ForeignFiles {
  /** Rejects as soon as the signal fires, whatever the folder does. */
  run<Name extends keyof Jobs>(
    job: Name,
    input: Parameters<Jobs[Name]>[0],
    work?: ForeignWork,
  ): Promise<Awaited<ReturnType<Jobs[Name]>>>
}

/** An import asks for one thing after the other, and finds the same process each time. */
const IDLE_MS = 10_000

/** Has the work done by processes of our own, each with one job at a time. */
export class ForeignProcesses implements ForeignFiles {
  readonly #worker: string
  readonly #log: Log
  readonly #idle = new Set<ForeignProcess>()

  constructor({ worker, log }: { worker: string; log: Log }) {
    this.#worker = worker
    this.#log = log
  }

  readonly run: ForeignFiles['run'] = async (job, input, { signal, onProgress, once } = {}) => {
    throwIfAborted(signal)
    const process = this.#take()
    try {
      const outcome = process.run({ job, input, locale: getLocale() }, { onProgress, log: this.#log })
      const value = await abortable(outcome, signal)
      if (once) void process.kill()
      return value as never
    } catch (error) {
      // Until it has gone it may still write into our folder.
      if (signal?.aborted) await process.kill()
      throw error
    } finally {
      this.#rest(process)
    }
  }

  #take(): ForeignProcess {
    const [idle] = this.#idle
    if (!idle) return new ForeignProcess(this.#worker)
    this.#idle.delete(idle)
    return idle
  }

  #rest(process: ForeignProcess): void {
    if (process.ended) return
    this.#idle.add(process)
    process.endAfter(IDLE_MS, () => this.#idle.delete(process))
  }
}
