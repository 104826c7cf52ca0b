export interface PollingOptions {
  /** Asks once and takes the answer in; it never fails. */
  ask(): Promise<void>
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
    this.#flight = this.options.ask().then(() => this.#answered())
    return this.#flight
  }

  /** Ends with the present answer, if one is awaited. */
  async idle(): Promise<void> {
    await this.#flight
  }

  /** Asks no more, until somebody wants news. */
  stop(): void {
    this.#ended = true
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
