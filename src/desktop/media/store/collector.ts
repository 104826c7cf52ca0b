import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import type { MediaCollection } from '#shared/media/records'
import type { SerialQueue } from '../../storage/serial-queue'
import type { Log, StateStorage } from '../../storage/state-storage'
import { t } from '../../text/localization'
import { CollectionLedger, type Ledger } from './ledger'
import type { MediaStore } from './media-store'
import { storedFileId } from './stored-names'

/** Music that nothing names is kept this long, as its card may not be saved yet. */
const GRACE_MS = 10 * 60_000
/** Music whose library may still come is kept this long, unless a show has named it since. */
const FOUND_MS = 30 * 24 * 60 * 60_000

export interface CollectorOptions {
  store: MediaStore
  storage: StateStorage
  ledgerFile: string
  library: { writes: SerialQueue; savedMediaIds: () => Promise<ReadonlySet<string>> }
  /** Work whose files no library may name yet; while any of it runs, nothing is removed. */
  busy: readonly (() => boolean)[]
  /** Files that running work needs, whoever else names them. */
  pins: readonly (() => Iterable<string>)[]
  /** What can be made again from a file goes with it. */
  removeCaches: (id: string) => Promise<void>
  log: Log
  now?: () => number
}

/** Removes the music that no card, saved or not, names any more: the only way out of the store. */
export class MediaCollector {
  readonly #options: CollectorOptions
  readonly #ledger: CollectionLedger

  constructor(options: CollectorOptions) {
    this.#options = options
    this.#ledger = new CollectionLedger(options.storage, options.ledgerFile)
  }

  /** No import, copy or save overlaps a collection, so what it reads stays true until it ends. */
  collect(named: ReadonlySet<string>): Promise<MediaCollection> {
    const { store, library } = this.#options
    return store.queue.run(() => library.writes.run(() => this.#run(named)))
  }

  /**
   * Keeps all music that is stored now, since the library that may name it was not found. Only inside a step of
   * the library's writes.
   */
  async keepFound(): Promise<void> {
    const stored = await this.#foundNow()
    if (Object.keys(stored).length === 0) return
    const { pending, found } = await this.#read()
    await this.#ledger.write({ pending, found: { ...found, ...stored } })
  }

  /**
   * Keeps music of which the index had not heard: somebody has copied it here, and its library may follow. Only
   * before the page can save or collect.
   */
  async keepCopied(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return
    const { pending, found } = await this.#read()
    await this.#ledger.write({ pending, found: { ...this.#copied(ids, pending), ...found } })
  }

  async #run(named: ReadonlySet<string>): Promise<MediaCollection> {
    const { store, library, busy, pins } = this.#options
    if (busy.some((isBusy) => isBusy())) return { busy: true, removed: 0, pending: 0 }
    // Rejects when the library can't be read, and then nothing may go.
    const saved = await library.savedMediaIds()
    const inShows = new Set([...named, ...saved])
    const ledger = await this.#read()
    const strays = await this.#strays()
    const marked = { ...this.#copied([...strays.values()], ledger.pending), ...ledger.found }
    const found = Object.fromEntries(
      Object.entries(marked).filter(([id, since]) => !inShows.has(id) && this.#now() - since < FOUND_MS),
    )
    const kept = new Set([...inShows, ...Object.keys(found), ...pins.flatMap((pinned) => [...pinned()])])

    const entries = Object.values(store.files).filter(
      ({ id, importedAt }) => !kept.has(id) && this.#isOld(Date.parse(importedAt)),
    )
    const going = new Set(entries.map(({ id }) => id))
    /** Names of the files that go, with their identifiers. */
    const files = new Map(entries.map(({ id, storedName }) => [storedName, id]))
    for (const name of [...ledger.pending, ...strays.keys()]) {
      const id = storedFileId(name)
      if (id && !kept.has(id) && (going.has(id) || !store.entry(id))) files.set(name, id)
    }
    if (files.size === 0) {
      const isSame = ledger.pending.length === 0 && isDeepStrictEqual(found, ledger.found)
      if (!isSame || ledger.lost) await this.#ledger.write({ pending: [], found })
      return { busy: false, removed: 0, pending: 0 }
    }

    // In this order the next run finishes what a crash at any point leaves.
    await this.#ledger.write({ pending: [...files.keys()], found })
    if (going.size > 0) await store.forget(going)
    const left: string[] = []
    for (const [name, id] of files) if (!(await this.#remove(name, id))) left.push(name)
    await this.#ledger.write({ pending: left, found })
    return { busy: false, removed: files.size - left.length, pending: left.length }
  }

  #isOld(since: number): boolean {
    return !(this.#now() - since < GRACE_MS)
  }

  #now(): number {
    return (this.#options.now ?? Date.now)()
  }

  /** With a damaged ledger it is forgotten whose library may still come, so all music is kept. */
  async #read(): Promise<Omit<Ledger, 'version'> & { lost?: true }> {
    return (await this.#ledger.read()) ?? { pending: [], found: await this.#foundNow(), lost: true }
  }

  async #foundNow(): Promise<Record<string, number>> {
    const { store } = this.#options
    const stored = (await readdir(store.folder)).map(storedFileId).filter((id) => id !== null)
    const now = this.#now()
    return Object.fromEntries([...Object.keys(store.files), ...stored].map((id) => [id, now]))
  }

  /** What is to be removed anyway is not kept. */
  #copied(ids: readonly string[], pending: readonly string[]): Record<string, number> {
    const decided = new Set(pending.map(storedFileId))
    return Object.fromEntries(ids.filter((id) => !decided.has(id)).map((id) => [id, this.#now()]))
  }

  /** Names of stored files without an entry, each with its identifier. */
  async #strays(): Promise<ReadonlyMap<string, string>> {
    const { store } = this.#options
    const strays = new Map<string, string>()
    for (const file of await readdir(store.folder, { withFileTypes: true })) {
      const id = storedFileId(file.name)
      if (id && file.isFile() && !store.entry(id)) strays.set(file.name, id)
    }
    return strays
  }

  async #remove(name: string, id: string): Promise<boolean> {
    const { store, removeCaches, log } = this.#options
    try {
      await rm(join(store.folder, name), { force: true })
      await removeCaches(id)
      return true
    } catch (error) {
      log(t('清理未使用的素材失败，稍后重试'), error)
      return false
    }
  }
}
