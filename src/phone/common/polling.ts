export interface PollingOptions {
  /** Asks once and takes the answer in; it never fails. The signal ends a question whose answer nobody wants now. */
  ask(signal: AbortSignal): Promise<void>
  /** How long to wait until the next question. */
  delay(): number
}

/**
 * Asks again and again, one question at a time. Whoever wants news while one is out gets them from one more, right
 * after it.
 */
export class Polling {
  #timer: ReturnType<typeof setTimeout> | undefined
  #flight: Promise<void> | null = null
  #abort = new AbortController()
  #again = false
  #ended = false

  constructor(private readonly options: PollingOptions) {}

  /** Asks now, or once more as soon as the present answer is there. */
  refresh(): Promise<void> {
    this.#ended = false
    if (this.#flight) {
      this.#again = true
      return this.#flight
    }
    clearTimeout(this.#timer)
    this.#abort = new AbortController()
    this.#flight = this.options.ask(this.#abort.signal).then(() => this.#answered())
    return this.#flight
  }

  /** Asks anew: a question from before the page slept may never be answered. */
  restart(): void {
    this.#abort.abort()
    void this.refresh()
  }

  /** Ends with the present answer, if one is awaited. */
  async idle(): Promise<void> {
    await this.#flight
  }

  /** Asks no more, until somebody wants news. */
  stop(): void {
    this.#ended = true
    this.#abort.abort()
    clearTimeout(this.#timer)
  }

  #answered(): void {
    this.#flight = null
    if (this.#ended) return
    const delay = this.#again ? 0 : this.options.delay()
    this.#again = false
    this.#timer = setTimeout(() => this.refresh(), delay)
  }
}
