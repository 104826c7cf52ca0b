import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { MediaCollection } from '#shared/media/records'
import { isRecord } from '#shared/values'
import type { SerialQueue } from '../../storage/serial-queue'
import type { Log, StateStorage } from '../../storage/state-storage'
import { t } from '../../text/localization'
import type { MediaStore } from './media-store'
import { storedFileId } from './stored-names'

/** Music that nothing names is kept this long, as its card may not be saved yet. */
const GRACE_MS = 10 * 60_000

export interface CollectorOptions {
  store: MediaStore
  storage: StateStorage
  /** Keeps the removals that are decided but not done. */
  ledgerFile: string
  library: { writes: SerialQueue; savedMediaIds: () => Promise<ReadonlySet<string>> }
  /** Work whose files no library may name yet; while any of it runs, nothing is removed. */
  busy: readonly (() => boolean)[]
  /** Files that running work needs, whoever else names them. */
  pins: readonly (() => Iterable<string>)[]
  removeWaveform: (id: string) => Promise<void>
  log: Log
  now?: () => number
}

interface Ledger {
  version: 1
  /** Names of stored files to be removed. */
  pending: string[]
}

const isLedger = (value: unknown): value is Ledger =>
  isRecord(value) && value.version === 1 && Array.isArray(value.pending)

/** Removes the music that no card, saved or not, names any more: the only way out of the store. */
export class MediaCollector {
  readonly #options: CollectorOptions

  constructor(options: CollectorOptions) {
    this.#options = options
  }

  /** No import, copy or save overlaps a collection, so what it reads stays true until it ends. */
  collect(named: ReadonlySet<string>): Promise<MediaCollection> {
    const { store, library } = this.#options
    return store.queue.run(() => library.writes.run(() => this.#run(named)))
  }

  async #run(named: ReadonlySet<string>): Promise<MediaCollection> {
    const { store, storage, ledgerFile, library, busy, pins } = this.#options
    if (busy.some((isBusy) => isBusy())) return { busy: true, removed: 0, pending: 0 }
    // Rejects when the library can't be read, and then nothing may go.
    const saved = await library.savedMediaIds()
    const kept = new Set([...named, ...saved, ...pins.flatMap((pinned) => [...pinned()])])
    const unfinished = await storage.loadJson(ledgerFile, { version: 1, pending: [] }, isLedger)

    const entries = Object.values(store.files).filter(
      ({ id, importedAt }) => !kept.has(id) && this.#isOld(Date.parse(importedAt)),
    )
    const going = new Set(entries.map(({ id }) => id))
    /** Names of the files that go, with their identifiers. */
    const files = new Map(entries.map(({ id, storedName }) => [storedName, id]))
    for (const name of [...unfinished.pending, ...(await this.#strays())]) {
      const id = storedFileId(name)
      if (id && !kept.has(id) && (going.has(id) || !store.entry(id))) files.set(name, id)
    }
    if (files.size === 0) {
      if (unfinished.pending.length > 0) await this.#writeLedger([])
      return { busy: false, removed: 0, pending: 0 }
    }

    // In this order the next run finishes what a crash at any point leaves.
    await this.#writeLedger([...files.keys()])
    if (going.size > 0) await store.forget(going)
    const left: string[] = []
    for (const [name, id] of files) if (!(await this.#remove(name, id))) left.push(name)
    await this.#writeLedger(left)
    return { busy: false, removed: files.size - left.length, pending: left.length }
  }

  #isOld(since: number): boolean {
    return !((this.#options.now ?? Date.now)() - since < GRACE_MS)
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
    const { store, removeWaveform, log } = this.#options
    try {
      await rm(join(store.folder, name), { force: true })
      await removeWaveform(id)
      return true
    } catch (error) {
      log(t('清理未使用的素材失败，稍后重试'), error)
      return false
    }
  }

  async #writeLedger(pending: string[]): Promise<void> {
    const { storage, ledgerFile } = this.#options
    await storage.writeAtomic(ledgerFile, JSON.stringify({ version: 1, pending } satisfies Ledger))
  }
}
