interface Entry<Value> {
  value: Value
  bytes: number
}

/** Keeps what was drawn last, within a budget of bytes; what it drops only has to be worked out again. */
export class VisualCache<Key, Value> {
  /** The entry that was used longest ago comes first. */
  readonly #entries = new Map<Key, Entry<Value>>()
  readonly #budget: number
  readonly #limit: number
  #used = 0

  constructor(budget: number, limit: number) {
    this.#budget = budget
    this.#limit = limit
  }

  get byteLength(): number {
    return this.#used
  }

  get size(): number {
    return this.#entries.size
  }

  get(key: Key): Value | undefined {
    const entry = this.#entries.get(key)
    if (!entry) return undefined
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    return entry.value
  }

  /** Answers the value, kept or not. */
  set(key: Key, value: Value, bytes: number): Value {
    this.#drop(key)
    const cost = Math.max(0, bytes)
    if (cost > this.#budget) return value
    for (const oldest of this.#entries.keys()) {
      if (this.#used + cost <= this.#budget && this.#entries.size < this.#limit) break
      this.#drop(oldest)
    }
    this.#entries.set(key, { value, bytes: cost })
    this.#used += cost
    return value
  }

  clear(): void {
    this.#entries.clear()
    this.#used = 0
  }

  #drop(key: Key): void {
    this.#used -= this.#entries.get(key)?.bytes ?? 0
    this.#entries.delete(key)
  }
}
