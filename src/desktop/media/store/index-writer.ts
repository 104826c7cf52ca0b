const QUIET_MS = 1000

export interface IndexWriterOptions {
  /** Writes the whole live index as a step of the store's queue; `covers` is called as it begins. */
  write: (covers: () => void) => Promise<void>
  onError: (error: unknown) => void
}

/**
 * Writes what checks have learnt about the stored files, which is nothing that can't be learnt again:
 * many changes in one write, and none while an import session is open.
 */
export class DeferredIndexWriter {
  readonly #options: IndexWriterOptions
  readonly #sessions = new Set<string>()
  #marked = 0
  #written = 0
  /** The newest mark that a write has tried to cover, in vain or not. */
  #tried = 0
  #unfinished = 0
  #timer: NodeJS.Timeout | undefined
  #writing: Promise<void> = Promise.resolve()

  constructor(options: IndexWriterOptions) {
    this.#options = options
  }

  /** Nothing is waiting to be written; what failed waits for the next mark. */
  get idle(): boolean {
    return this.#unfinished === 0 && this.#tried === this.#marked
  }

  /** Lets a close wait for it as for a queue. */
  drain(): Promise<void> {
    return this.flush()
  }

  markDirty(): void {
    this.#marked += 1
    this.#schedule()
  }

  beginBatch(session: string): void {
    this.#sessions.add(session)
    clearTimeout(this.#timer)
  }

  endBatch(session: string): void {
    if (this.#sessions.delete(session) && this.#marked > this.#written) this.#schedule()
  }

  /** Writes every marked change now, open session or not. A failure is reported, never thrown. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer)
    await this.#writing
    if (this.#marked > this.#written) await this.#write()
  }

  #schedule(): void {
    clearTimeout(this.#timer)
    if (this.#sessions.size > 0) return
    this.#timer = setTimeout(() => void this.#write(), QUIET_MS)
    this.#timer.unref()
  }

  #write(): Promise<void> {
    let covered = this.#marked
    this.#unfinished += 1
    this.#writing = this.#options
      .write(() => {
        covered = this.#marked
      })
      .then(() => {
        this.#written = Math.max(this.#written, covered)
      }, this.#options.onError)
      .then(() => {
        this.#unfinished -= 1
        this.#tried = Math.max(this.#tried, covered)
        if (this.#marked > this.#tried) this.#schedule()
      })
    return this.#writing
  }
}
