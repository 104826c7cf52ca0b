export type Stop = () => void

/** Owns listeners, timers and child parts, and ends them together, the newest first. */
export class Scope {
  #stops: Stop[] = []
  #ended = false

  get ended(): boolean {
    return this.#ended
  }

  /** Registers how something ends; in a scope that has ended already it ends at once. */
  add(stop: Stop): Stop {
    if (this.#ended) {
      stop()
      return () => {}
    }
    this.#stops.push(stop)
    return () => {
      const at = this.#stops.indexOf(stop)
      if (at < 0) return
      this.#stops.splice(at, 1)
      stop()
    }
  }

  /** A child scope that ends with this one, or earlier by itself. */
  child(): Scope {
    const child = new Scope()
    const leave = this.add(() => child.dispose())
    child.add(leave)
    return child
  }

  dispose(): void {
    if (this.#ended) return
    this.#ended = true
    const failures: unknown[] = []
    for (const stop of this.#stops.splice(0).reverse()) {
      try {
        stop()
      } catch (error) {
        failures.push(error)
      }
    }
    if (failures.length > 0) throw failures[0]
  }
}
