/** Longer than a short break of a phone's network: one whose page was closed holds up the others so long. */
const GONE_MS = 6000

/**
 * Songs that wait to be sent or fetched, in the order in which their phones asked. Each song has a place of its own: a phone
 * with a whole album goes behind the others again after every song.
 */
export class SongLine {
  /** When each was asked for last. */
  readonly #places = new Map<string, number>()

  /** How many stand before it; who hasn't asked lately begins at the end. */
  ask(id: string): number {
    const now = Date.now()
    for (const [other, asked] of this.#places) if (now - asked > GONE_MS) this.#places.delete(other)
    this.#places.set(id, now)
    return [...this.#places.keys()].indexOf(id)
  }

  leave(id: string): void {
    this.#places.delete(id)
  }
}
