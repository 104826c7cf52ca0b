import { rmSync } from 'node:fs'
import { lstat, mkdir, mkdtemp, readdir, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isMissing } from '../../storage/files'
import { t } from '../../text/localization'

const PREFIX = 'package-'
const RETRY_MS = 30_000
const REMOVAL = { recursive: true, force: true, maxRetries: 3, retryDelay: 100 } as const

type OnError = (error: unknown) => void

/** A private folder for one package. */
export interface ScratchFolder {
  readonly directory: string
  /** It is no longer to be used, though it may still be there. */
  readonly retired: boolean
  /** Removes it; never fails. What can't be removed now is tried again later. */
  cleanup(): Promise<void>
  /** The same without a wait, for a program that ends. */
  cleanupSync(): void
}

/**
 * Where packages are unpacked. One program runs on a data folder at a time, so every folder that this run has not
 * made is a left-over.
 */
export class ShowTempCleanup {
  readonly #root: string
  /** Folders of this run that may still be on the disk. */
  readonly #folders = new Map<string, ScratchFolder>()
  readonly #timers = new Set<NodeJS.Timeout>()

  constructor(root: string) {
    this.#root = root
  }

  async allocate({ onError }: { onError: OnError }): Promise<ScratchFolder> {
    await mkdir(this.#root, { recursive: true, mode: 0o700 })
    await this.#requireRoot()
    const folder = this.#folder(await mkdtemp(join(this.#root, PREFIX)), onError)
    this.#folders.set(basename(folder.directory), folder)
    return folder
  }

  /** Removes what earlier runs have left; while something else has the disk, it waits. */
  async recover({ isBusy, onError }: { isBusy: () => boolean; onError: OnError }): Promise<void> {
    if (isBusy()) return this.#later(() => this.recover({ isBusy, onError }))
    try {
      await this.#requireRoot()
      for (const name of await readdir(this.#root)) {
        if (this.#folders.has(name)) continue
        if (isBusy()) return this.#later(() => this.recover({ isBusy, onError }))
        await rm(join(this.#root, name), REMOVAL).catch(onError)
      }
    } catch (error) {
      if (!isMissing(error)) onError(error)
    }
  }

  disposeSync(): void {
    for (const timer of this.#timers) clearTimeout(timer)
    this.#timers.clear()
    for (const folder of this.#folders.values()) folder.cleanupSync()
  }

  /** Whoever put a link in its place would have us empty another folder. */
  async #requireRoot(): Promise<void> {
    if (!(await lstat(this.#root)).isDirectory()) throw new Error(t('演出包临时目录无效'))
  }

  #folder(directory: string, onError: OnError): ScratchFolder {
    let retired = false
    let removing: Promise<void> | undefined
    const forget = () => void this.#folders.delete(basename(directory))
    const remove = (): Promise<void> => {
      removing ??= rm(directory, REMOVAL)
        .then(forget, (error) => {
          onError(error)
          this.#later(remove)
        })
        .finally(() => {
          removing = undefined
        })
      return removing
    }
    return {
      directory,
      get retired() {
        return retired
      },
      cleanup: async () => {
        retired = true
        if (this.#folders.has(basename(directory))) await remove()
      },
      cleanupSync() {
        retired = true
        try {
          rmSync(directory, REMOVAL)
          forget()
        } catch (error) {
          onError(error)
        }
      },
    }
  }

  #later(run: () => Promise<void>): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer)
      void run()
    }, RETRY_MS)
    timer.unref()
    this.#timers.add(timer)
  }
}
