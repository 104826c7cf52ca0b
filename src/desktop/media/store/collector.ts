import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { MediaCollection } from '#shared/media/records'
import type { SerialQueue } from '../../storage/serial-queue'
import type { Log, StateStorage } from '../../storage/state-storage'
import { t } from '../../text/localization'
import { CollectionLedger } from './ledger'
import type { MediaStore } from './media-store'
import { storedFileId } from './stored-names'

/** Music that nothing names is kept this long, as its card may not be saved yet. */
const GRACE_MS = 10 * 60_000
/** Music that was found without its library is kept this long, unless a show has named it since. */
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
    const found = await this.#foundNow()
    if (Object.keys(found).length === 0) return
    const ledger = await this.#ledger.read()
    await this.#ledger.write({ pending: ledger?.pending ?? [], found: { ...ledger?.found, ...found } })
  }

  async #run(named: ReadonlySet<string>): Promise<MediaCollection> {
    const { store, library, busy, pins } = this.#options
    if (busy.some((isBusy) => isBusy())) return { busy: true, removed: 0, pending: 0 }
    // Rejects when the library can't be read, and then nothing may go.
    const saved = await library.savedMediaIds()
    const inShows = new Set([...named, ...saved])
    const stored = await this.#ledger.read()
    const ledger = stored ?? { pending: [], found: await this.#foundNow() }
    const found = Object.fromEntries(
      Object.entries(ledger.found).filter(
        ([id, since]) => !inShows.has(id) && this.#now() - since < FOUND_MS,
      ),
    )
    const kept = new Set([...inShows, ...Object.keys(found), ...pins.flatMap((pinned) => [...pinned()])])

    const entries = Object.values(store.files).filter(
      ({ id, importedAt }) => !kept.has(id) && this.#isOld(Date.parse(importedAt)),
    )
    const going = new Set(entries.map(({ id }) => id))
    /** Names of the files that go, with their identifiers. */
    const files = new Map(entries.map(({ id, storedName }) => [storedName, id]))
    for (const name of [...ledger.pending, ...(await this.#strays())]) {
      const id = storedFileId(name)
      if (id && !kept.has(id) && (going.has(id) || !store.entry(id))) files.set(name, id)
    }
    if (files.size === 0) {
      const isSame = stored && Object.keys(found).length === Object.keys(stored.found).length
      if (ledger.pending.length > 0 || !isSame) await this.#ledger.write({ pending: [], found })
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

  async #foundNow(): Promise<Record<string, number>> {
    const { store } = this.#options
    const stored = (await readdir(store.folder)).map(storedFileId).filter((id) => id !== null)
    const now = this.#now()
    return Object.fromEntries([...Object.keys(store.files), ...stored].map((id) => [id, now]))
  }

  /** Stored files without an entry, which a failed write of the index leaves. */
  async #strays(): Promise<string[]> {
    const { store } = this.#options
    const strays: string[] = []
    for (const name of await readdir(store.folder)) {
      const id = storedFileId(name)
      if (!id || store.entry(id)) continue
      const status = await stat(join(store.folder, name)).catch(() => null)
      if (status?.isFile() && this.#isOld(status.ctimeMs)) strays.push(name)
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
