import { isRecord } from '#shared/values'
import type { StateStorage } from '../../storage/state-storage'

/** What collections have to know of earlier ones. */
export interface Ledger {
  version: 1
  /** Names of stored files whose removal is decided but not done. */
  pending: readonly string[]
  /**
   * Identifiers of music that was found without the library that may name it, each with the time of that: the
   * library may come back.
   */
  found: Readonly<Record<string, number>>
}

const isLedger = (value: unknown): value is Pick<Ledger, 'pending'> & Partial<Ledger> =>
  isRecord(value) &&
  value.version === 1 &&
  Array.isArray(value.pending) &&
  (value.found === undefined || isRecord(value.found))

export class CollectionLedger {
  readonly #storage: StateStorage
  readonly #file: string

  constructor(storage: StateStorage, file: string) {
    this.#storage = storage
    this.#file = file
  }

  /** Null when what it held is lost; rejects while it can't be read. */
  async read(): Promise<Ledger | null> {
    const stored = await this.#storage.readJson(this.#file, isLedger, { backup: false, insist: true })
    if (stored.state === 'missing') return { version: 1, pending: [], found: {} }
    if (stored.state === 'valid')
      return { version: 1, pending: stored.value.pending, found: stored.value.found ?? {} }
    const unreadable = stored.copies.find((copy) => copy.reason === 'unreadable')
    if (unreadable) throw unreadable.cause
    return null
  }

  async write({ pending, found }: Omit<Ledger, 'version'>): Promise<void> {
    await this.#storage.writeAtomic(
      this.#file,
      JSON.stringify({ version: 1, pending, found } satisfies Ledger),
    )
  }
}
