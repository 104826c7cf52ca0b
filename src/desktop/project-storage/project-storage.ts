import { randomUUID } from 'node:crypto'
import { mkdir, open, readFile, rm } from 'node:fs/promises'
import { basename, dirname, join, parse, resolve } from 'node:path'
import type { ProjectStorageStatus } from '#shared/packages/project-storage'
import { thrownText } from '#shared/text/failure-text'
import { isMissing } from '../storage/files'
import type { StateStorage } from '../storage/state-storage'
import type { FreeSpaceQuery } from '../system/disk-budget'
import { t } from '../text/localization'
import { ControlFiles } from './control-files'
import { isCancelled, type MoveProgress, moveProject } from './move'
import { refuseLinks, validateStore } from './owned-files'
import {
  CONTAINER,
  EDITION,
  isMode,
  isStoreName,
  MARKER,
  ownershipOf,
  recordsOf,
  type StorageLocation,
  type StorageMode,
} from './records'
import { recoverInterruptedMove } from './recovery'
import { retireOldCopy } from './retirement'

export interface ProjectStorageOptions {
  readonly storage: StateStorage
  /** The user's own data folder. */
  readonly userFolder: string
  /** Holds the program. */
  readonly installFolder: string
  /** An installed program on Windows, on the data folder of its user. */
  readonly available: boolean
  /** Absent where the system can't tell how much room a disk has. */
  readonly freeSpace: FreeSpaceQuery | undefined
  readonly onProgress: (progress: MoveProgress & { cancellable: boolean }) => void
}

interface RunningMove {
  readonly abort: AbortController
  committing: boolean
}

/** Knows where the project lies, and moves it between the user's folder and the one beside the program. */
export class ProjectStorage {
  readonly #options: ProjectStorageOptions
  readonly #userFolder: string
  readonly #controls: ControlFiles
  #location: StorageLocation
  #lastError: string | null = null
  #move: RunningMove | null = null

  constructor(options: ProjectStorageOptions) {
    this.#options = options
    this.#userFolder = resolve(options.userFolder)
    const own = ownershipOf(this.#userFolder)
    this.#controls = new ControlFiles(options.storage, this.#userFolder, own)
    this.#location = { version: 1, ...own, active: { ...own, mode: 'default', root: this.#userFolder } }
  }

  /** The project's folder. */
  get root(): string {
    return this.#location.active.root
  }

  get mode(): StorageMode {
    return this.#location.active.mode
  }

  /** A start may take long, and shows a window then. */
  get mayMove(): boolean {
    return this.#options.available
  }

  get #supported(): boolean {
    return this.#options.available && this.#options.freeSpace !== undefined
  }

  readonly #container = (mode: StorageMode): string =>
    join(mode === 'install' ? resolve(this.#options.installFolder) : this.#userFolder, CONTAINER, EDITION)

  /**
   * Before anything reads the project: finds it, clears what an interrupted move has left, and carries out the move
   * that waits. A failure ends the start, since another folder would look like an empty library.
   */
  async initialize(): Promise<string> {
    if (!this.#options.available) return this.root
    const stored = await this.#controls.location.read()
    if (stored) {
      await this.#checkStore(stored.active.mode, stored.active.root)
      this.#location = stored
    }
    const { storage } = this.#options
    await recoverInterruptedMove({
      storage,
      controls: this.#controls,
      container: this.#container,
      root: this.root,
    })
    const { pending } = this.#location
    if (pending && !this.#supported) {
      await this.#withdraw(t('当前版本无法切换工程目录，已保留现有存储位置'))
    } else if (pending && pending !== this.mode) {
      await this.#carryOut(pending)
    }
    if (this.#location.migrationId) await this.#controls.location.refreshBackup()
    return this.root
  }

  /** What kept the last move from being carried out. */
  get lastError(): string | null {
    return this.#lastError
  }

  async #carryOut(mode: StorageMode): Promise<void> {
    const before = this.root
    try {
      await this.#migrate(mode)
    } catch (error) {
      const stored = await this.#controls.location.read()
      // The new place had reached the disk before something went wrong.
      if (stored && stored.active.root !== before) {
        this.#location = stored
        return
      }
      const cancelled = isCancelled(error)
      await this.#withdraw(cancelled ? null : thrownText(error))
      if (cancelled) await this.#controls.location.refreshBackup()
    }
  }

  async #withdraw(lastError: string | null): Promise<void> {
    await this.#write({ ...this.#location, pending: null, lastError })
    this.#lastError = lastError
  }

  async #write(next: StorageLocation): Promise<void> {
    await this.#controls.location.write(next)
    this.#location = next
  }

  async #migrate(mode: StorageMode): Promise<void> {
    if (this.#move) throw new Error(t('工程迁移正在进行，请稍候'))
    const { storage, freeSpace, onProgress } = this.#options
    const move: RunningMove = { abort: new AbortController(), committing: false }
    this.#move = move
    try {
      await moveProject({
        storage,
        controls: this.#controls,
        freeSpace: freeSpace!,
        source: this.root,
        container: this.#container(mode),
        mode,
        signal: move.abort.signal,
        report: (progress) => {
          try {
            onProgress({ ...progress, cancellable: !move.committing && !move.abort.signal.aborted })
          } catch {
            // Whoever shows the progress never stops the move.
          }
        },
        commit: async (root, migrationId) => {
          move.committing = true
          const active = { ...this.#controls.own, mode, root }
          await this.#write({ ...this.#location, active, pending: null, lastError: null, migrationId })
        },
      })
    } finally {
      this.#move = null
    }
  }

  /** True when the running move will end without having moved anything. */
  cancelMove(): boolean {
    if (!this.#move || this.#move.committing) return false
    this.#move.abort.abort()
    return true
  }

  status(): ProjectStorageStatus {
    const targetDirectory = this.#container(this.mode === 'install' ? 'default' : 'install')
    const volume = (path: string) => parse(path).root.toLowerCase()
    return {
      supported: this.#supported,
      enabled: this.mode === 'install',
      directory: this.root,
      targetDirectory,
      pending: this.#location.pending != null,
      sameVolume: volume(this.root) === volume(targetDirectory),
      lastError: this.#lastError,
    }
  }

  /** Records the move for the next start, once the new place has proved that it can be written. */
  async prepare(mode: StorageMode): Promise<void> {
    if (!this.#supported || !isMode(mode)) throw new Error(t('此选项仅适用于已安装的 Windows 播放器'))
    if (mode === this.mode) return
    const container = this.#container(mode)
    await mkdir(container, { recursive: true })
    await refuseLinks(container)
    const probe = join(container, `.write-check-${randomUUID()}`)
    const file = await open(probe, 'wx', 0o600)
    try {
      await file.writeFile('ok')
      await file.sync()
    } finally {
      await file.close()
      await rm(probe)
    }
    await this.#write({ ...this.#location, pending: mode, lastError: null })
  }

  /** Takes a recorded move back, in both copies of the record. */
  async cancelPrepared(): Promise<void> {
    if (!this.#location.pending) return
    const next = { ...this.#location, pending: null }
    await this.#controls.location.write(next)
    await this.#controls.location.refreshBackup()
    this.#location = next
  }

  /** A move was carried out, and its old copy still lies there. */
  get hasOldCopy(): boolean {
    return this.#options.available && !!this.#location.migrationId
  }

  /** Removes the old copy, once the library has been seen in its new place; false when it has to go on later. */
  async retireOldCopy(shouldContinue: () => boolean): Promise<boolean> {
    if (!this.hasOldCopy) return true
    if (!shouldContinue()) return false
    const journal = await this.#controls.journal.read()
    const { root } = this
    if (!journal || journal.id !== this.#location.migrationId) return true
    const { source, target, files } = journal
    if (target !== root || source === root) return true
    await this.#checkStore(this.mode, root)
    await validateStore(this.#options.storage, root)
    if (source !== this.#userFolder) await this.#checkStore('install', source)
    await refuseLinks(source)
    await this.#controls.location.refreshBackup()
    const { removed, finished } = await retireOldCopy({ source, target, files, shouldContinue })
    if (!finished) return false
    await this.#controls.journal.write({ ...journal, cleanupCompletedAt: new Date().toISOString(), removed })
    await this.#write({ ...this.#location, migrationId: null })
    return true
  }

  /** A recorded store is outside input: it has to look like one, and to say whose it is. */
  async #checkStore(mode: StorageMode, root: string): Promise<void> {
    if (mode === 'default' && root === this.#userFolder) return
    const container = dirname(root)
    const named =
      isStoreName(basename(root)) &&
      basename(container) === EDITION &&
      basename(dirname(container)) === CONTAINER
    if (!named) throw new Error(t('工程目录记录不完整，已保留原资料'))
    await refuseLinks(root).catch((error) => {
      if (!isMissing(error)) throw error
      throw new Error(t('找不到工程文件夹，请连接它所在的磁盘后重新打开播放器：{0}', [root]), {
        cause: error,
      })
    })
    const marker: unknown = JSON.parse(await readFile(join(root, MARKER), 'utf8'))
    if (!recordsOf(this.#controls.own).isMarker(marker) || !marker.complete) {
      throw new Error(t('工程目录归属或迁移校验未通过，已保留原资料'))
    }
  }
}
