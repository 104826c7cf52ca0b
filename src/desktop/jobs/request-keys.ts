export interface RequestOwner {
  signal?: AbortSignal
  requestKey?: string
}

/** Tells which requests for a file may share one answer: those that the same cancellation would stop. */
export class RequestKeys {
  readonly #numbers = new WeakMap<AbortSignal, number>()
  #last = 0

  of(path: string, { requestKey, signal }: RequestOwner): string {
    if (requestKey) return `${path}\0request:${requestKey}`
    if (!signal) return path
    const number = this.#numbers.get(signal) ?? ++this.#last
    this.#numbers.set(signal, number)
    return `${path}\0signal:${number}`
  }
}
