/** The check of one card; `false` means that it was put off and should be tried again later. */
export type ResourceCheck = (id: string, background: boolean) => Promise<unknown>

export interface ResourceQueueOptions {
  check: ResourceCheck
  /** A background check that is running is wanted now. */
  promote?(id: string): void
  concurrency?: number
}

/**
 * Checks the cards of a restored library a few at a time: first those that somebody asks for, then those
 * on screen, then the rest of the open show. Cards of other shows wait until they are needed.
 */
export class ProjectResourceQueue {
  readonly #options: ResourceQueueOptions
  readonly #concurrency: number
  readonly #pending: Set<string>
  readonly #running = new Set<string>()
  readonly #deferred = new Set<string>()
  readonly #urgent = new Set<string>()
  readonly #waiters = new Map<string, (() => void)[]>()
  #scope: Iterator<string> = [][Symbol.iterator]()
  #preferred: readonly string[] = []
  #others: readonly string[] = []
  #paused = false
  #disposed = false
  /** A check that is put off after this has grown is not parked: the reason may be gone already. */
  #resumes = 0

  constructor(ids: Iterable<string>, options: ResourceQueueOptions) {
    this.#options = options
    this.#concurrency = options.concurrency ?? 2
    this.#pending = new Set(ids)
  }

  /** The card still waits for its check. */
  has(id: string): boolean {
    return this.#pending.has(id)
  }

  /** One card more; it is checked once it is in the scope, or when somebody asks for it. */
  add(id: string): void {
    this.#pending.add(id)
  }

  /** Running checks finish; new ones wait until this is switched off again. */
  setPaused(paused: boolean): void {
    this.#paused = paused
    if (!paused) this.resumeBackground()
  }

  /** Checks that were put off may be tried again. */
  resumeBackground(): void {
    this.#resumes += 1
    this.#deferred.clear()
    this.#restart()
  }

  setScope(ids: readonly string[], preferred: readonly string[] = []): void {
    const scope = new Set(ids)
    this.#preferred = preferred.filter((id) => scope.has(id))
    this.#others = [...scope]
    this.#restart()
  }

  /** Checks these cards now; completes when none of them is waiting any more. */
  async ensure(ids: readonly string[]): Promise<void> {
    const waits = ids
      .filter((id) => this.#pending.has(id) && !this.#disposed)
      .map((id) => {
        if (!this.#paused && this.#running.has(id) && !this.#urgent.has(id)) this.#options.promote?.(id)
        this.#urgent.add(id)
        this.#deferred.delete(id)
        return new Promise<void>((resolve) => {
          this.#waiters.set(id, [...(this.#waiters.get(id) ?? []), resolve])
        })
      })
    this.#drain()
    await Promise.all(waits)
  }

  dispose(): void {
    this.#disposed = true
    this.#urgent.clear()
    this.#preferred = []
    this.#others = []
    for (const id of [...this.#waiters.keys()]) this.#release(id)
  }

  #restart(): void {
    this.#scope = [...this.#preferred, ...this.#others][Symbol.iterator]()
    this.#drain()
  }

  #mayStart = (id: string) => this.#pending.has(id) && !this.#running.has(id) && !this.#deferred.has(id)

  #next(urgentOnly: boolean): string | undefined {
    for (const id of this.#urgent) if (this.#mayStart(id)) return id
    if (urgentOnly) return undefined
    for (let step = this.#scope.next(); !step.done; step = this.#scope.next()) {
      if (this.#mayStart(step.value)) return step.value
    }
    return undefined
  }

  /** Two ordinary checks at a time; what somebody waits for may start beyond them, up to as many again. */
  #drain(): void {
    while (!this.#disposed && !this.#paused) {
      const full = this.#running.size >= this.#concurrency
      const urgentRunning = [...this.#running].filter((id) => this.#urgent.has(id)).length
      if (full && urgentRunning >= this.#concurrency) return
      const id = this.#next(full)
      if (id === undefined) return
      this.#running.add(id)
      void this.#run(id)
    }
  }

  async #run(id: string): Promise<void> {
    const resumes = this.#resumes
    // Whoever asked for the check goes on with its own work first.
    await Promise.resolve()
    const answer = this.#disposed
      ? undefined
      : await this.#options.check(id, !this.#urgent.has(id)).catch(() => undefined)
    this.#running.delete(id)
    if (answer !== false) {
      this.#pending.delete(id)
      this.#urgent.delete(id)
      this.#release(id)
      this.#drain()
    } else if (!this.#urgent.has(id) && resumes === this.#resumes) {
      this.#deferred.add(id)
      this.#drain()
    } else {
      this.#restart()
    }
  }

  #release(id: string): void {
    const waiting = this.#waiters.get(id) ?? []
    this.#waiters.delete(id)
    for (const resolve of waiting) resolve()
  }
}
