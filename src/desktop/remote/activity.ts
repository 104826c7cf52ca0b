/** Something that phones do, as long as they go on asking: one that is put away leaves nothing behind. */
export class Activity {
  readonly #restMs: number
  readonly #tell: (active: boolean) => void
  #timer: NodeJS.Timeout | undefined

  constructor(restMs: number, tell: (active: boolean) => void) {
    this.#restMs = restMs
    this.#tell = tell
  }

  renew(): void {
    const isNew = this.#timer === undefined
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.end(), this.#restMs).unref()
    if (isNew) this.#tell(true)
  }

  end(): void {
    if (this.#timer === undefined) return
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#tell(false)
  }

  /** For a page that has begun anew and doesn't know. */
  repeat(): void {
    if (this.#timer !== undefined) this.#tell(true)
  }
}
