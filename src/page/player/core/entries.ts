import type { Stop } from '#shared/scope'

/** What the subjects have added, in that order; each takes its own back. */
export class Entries<Entry> {
  readonly #entries = new Set<Entry>()

  add(entry: Entry): Stop {
    this.#entries.add(entry)
    return () => void this.#entries.delete(entry)
  }

  /** As they are now: what is added or taken back meanwhile counts from the next time. */
  [Symbol.iterator](): IterableIterator<Entry> {
    return [...this.#entries].values()
  }
}
