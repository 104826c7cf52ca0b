import { importCanceled } from './audio-errors'

/** From the last to the first to be served. */
const PRIORITIES = ['background', 'import', 'interactive'] as const
export type Priority = (typeof PRIORITIES)[number]

/** One piece of work that several callers may wait for. */
export interface Preparation<Result> {
  readonly priority: Priority
  readonly result: Promise<Result>
  /** Somebody wants a background preparation now. */
  promote(): void
}

interface Work<Result> {
  priority: Priority
  signal?: AbortSignal | undefined
  run(preparation: Preparation<Result>): Promise<Result>
  /** A preparation that is already running was promoted. */
  promoted?(): void
  /** It was cancelled before it began. */
  withdrawn?(): void
}

/** Runs a few preparations at a time, the wanted ones first, and shares those with the same key. */
export class PreparationQueue<Result> {
  readonly #atATime: number
  readonly #shared = new Map<string, Preparation<Result>>()
  readonly #waiting: Record<Priority, Set<() => void>> = {
    background: new Set(),
    import: new Set(),
    interactive: new Set(),
  }
  #running = 0

  constructor(atATime = 2) {
    this.#atATime = atATime
  }

  /** The preparation with that key that is waiting or running. */
  find(key: string): Preparation<Result> | undefined {
    return this.#shared.get(key)
  }

  add(key: string, work: Work<Result>): Preparation<Result> {
    let settle: (result: Promise<Result>) => void
    const preparation = {
      priority: work.priority,
      result: new Promise<Result>((resolve) => {
        settle = resolve
      }),
      promote: () => {
        if (preparation.priority !== 'background') return
        const waited = this.#waiting.background.delete(start)
        preparation.priority = 'interactive'
        if (waited) this.#waiting.interactive.add(start)
        else work.promoted?.()
        this.#drain()
      },
    }
    const forget = () => {
      work.signal?.removeEventListener('abort', withdraw)
      if (this.#shared.get(key) === preparation) this.#shared.delete(key)
    }
    const withdraw = () => {
      if (!this.#waiting[preparation.priority].delete(start)) return
      forget()
      work.withdrawn?.()
      settle(Promise.reject(importCanceled()))
    }
    const start = () => {
      const running = work.run(preparation).finally(() => {
        forget()
        this.#running -= 1
        this.#drain()
      })
      settle(running)
    }
    this.#shared.set(key, preparation)
    this.#waiting[work.priority].add(start)
    work.signal?.addEventListener('abort', withdraw)
    this.#drain()
    return preparation
  }

  #drain(): void {
    for (const priority of PRIORITIES.toReversed()) {
      for (const start of this.#waiting[priority]) {
        if (this.#running >= this.#atATime) return
        this.#waiting[priority].delete(start)
        this.#running += 1
        start()
      }
    }
  }
}
