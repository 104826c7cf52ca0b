/** Runs operations one after the other. Each caller learns the fate of its own; a failure stops nobody. */
export class SerialQueue {
  #end: Promise<void> = Promise.resolve()
  #unfinished = 0

  get idle(): boolean {
    return this.#unfinished === 0
  }

  run<T>(operation: () => T | Promise<T>): Promise<T> {
    this.#unfinished += 1
    const result = this.#end.then(operation)
    const finished = () => {
      this.#unfinished -= 1
    }
    this.#end = result.then(finished, finished)
    return result
  }

  /** Waits for what is queued at this moment, not for what comes later. */
  drain(): Promise<void> {
    return this.#end
  }

  /** Waits until nothing is queued, however much is added meanwhile. */
  async whenIdle(): Promise<void> {
    while (!this.idle) await this.#end
  }
}
