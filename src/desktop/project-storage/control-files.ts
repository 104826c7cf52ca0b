import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'
import {
  type MoveJournal,
  type MoveTransaction,
  type Ownership,
  recordsOf,
  type StorageLocation,
} from './records'

/** The three records of a move. They stay in the user's own data folder, wherever the project lies. */
export class ControlFiles {
  readonly own: Ownership
  readonly #storage: StateStorage
  readonly #file: (name: string) => string

  constructor(storage: StateStorage, userFolder: string, own: Ownership) {
    this.own = own
    this.#storage = storage
    this.#file = (name) => join(userFolder, `project-storage-${name}.json`)
  }

  readonly location = {
    read: () => this.#read('location', recordsOf(this.own).isLocation),
    write: (value: StorageLocation) => this.#write('location', value),
    /** Both copies say the same: the older one must never bring back what it said before. */
    refreshBackup: async () => {
      const file = this.#file('location')
      await this.#storage.refreshJsonBackup(file, await readFile(file, 'utf8'))
    },
  }

  readonly transaction = {
    read: () => this.#read('transaction', recordsOf(this.own).isTransaction),
    write: (value: Omit<MoveTransaction, keyof Ownership | 'version'>) =>
      this.#write('transaction', { version: 1, ...this.own, ...value } satisfies MoveTransaction),
  }

  readonly journal = {
    read: () => this.#read('migration', recordsOf(this.own).isJournal),
    write: (value: MoveJournal) => this.#write('migration', value),
  }

  /**
   * Null when there is none, or none of this user's. A record that can't be read is no missing one: an empty
   * library would open while the shows lie elsewhere.
   */
  async #read<T extends object>(name: string, accepts: (value: unknown) => value is T): Promise<T | null> {
    const file = this.#file(name)
    const stored = await this.#storage.readJson(file, accepts)
    if (stored.state === 'valid') {
      // Repaired before the next write, which would keep the damaged copy for the good one.
      if (stored.newest !== 'read') await this.#write(name, stored.value)
      return stored.value
    }
    const unread = stored.state === 'unusable' && stored.copies.find(({ reason }) => reason === 'unreadable')
    if (unread) throw new Error(t('文件读取失败，原内容已保留：{0}', [unread.path]), { cause: unread.cause })
    return null
  }

  #write(name: string, value: object): Promise<void> {
    return this.#storage.atomicWriteJson(this.#file(name), value)
  }
}
