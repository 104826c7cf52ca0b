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
  #timer: NodeJS.Timeout | undefined
  #writing: Promise<void> = Promise.resolve()

  constructor(options: IndexWriterOptions) {
    this.#options = options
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
    this.#writing = this.#options
      .write(() => {
        covered = this.#marked
      })
      .then(() => {
        this.#written = Math.max(this.#written, covered)
        if (this.#marked > this.#written) this.#schedule()
      }, this.#options.onError)
    return this.#writing
  }
}
