import { dirname, isAbsolute } from 'node:path'
import { isRecord } from '#shared/values'
import type { ForeignFiles } from '../foreign/foreign-files'
import { SerialQueue } from '../storage/serial-queue'
import type { Log, StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'

/** What was chosen: music and show packages each have a folder of their own. */
export type ImportKind = 'audio' | 'show'

export interface ImportLocationsOptions {
  foreign: ForeignFiles
  file: string
  storage: StateStorage
  /** Tried in this order where nothing is remembered. Asked for late, since the system is slow to tell. */
  fallbacks(): readonly string[]
  log: Log
}

/**
 * The dialog doesn't wait any longer for a network folder that may have gone. The process that looks starts first, and
 * needs more than a second for it on a weak computer that plays and imports.
 */
const LOOK_MS = 3_000

/** The folders in which the operator last found something to import. */
export class ImportLocations {
  readonly #options: ImportLocationsOptions
  readonly #writes = new SerialQueue()

  constructor(options: ImportLocationsOptions) {
    this.#options = options
  }

  /** Where the open dialog begins: the remembered folder, unless it has gone meanwhile. */
  async options(kind: ImportKind): Promise<{ defaultPath?: string }> {
    await this.#writes.drain()
    const remembered = (await this.#load())[kind]
    for (const folder of [remembered, ...this.#options.fallbacks()]) {
      if (typeof folder === 'string' && isAbsolute(folder) && (await this.#isFolder(folder))) {
        return { defaultPath: folder }
      }
    }
    return {}
  }

  /** Remembers the folder that holds a chosen item; a failure is only logged. */
  remember(kind: ImportKind, path: string): Promise<void> {
    const { file, storage, log } = this.#options
    return this.#writes
      .run(async () => {
        const text = JSON.stringify({ ...(await this.#load()), [kind]: dirname(path) })
        await storage.writeAtomic(file, text)
      })
      .catch((error) => log(t('无法保存导入文件夹位置'), error))
  }

  #isFolder(path: string): Promise<boolean> {
    const signal = AbortSignal.timeout(LOOK_MS)
    return this.#options.foreign.run('look', path, { signal }).then(
      ({ isFolder }) => isFolder,
      () => false,
    )
  }

  #load(): Promise<Record<string, unknown>> {
    return this.#options.storage.loadJson(this.#options.file, {}, isRecord)
  }
}
