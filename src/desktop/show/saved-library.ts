import { stat } from 'node:fs/promises'
import type { LoadedState, SavedState } from '#shared/show/bridge'
import type { PersistedState, Project } from '#shared/show/records'
import { isLoadablePersistedState, isPersistedStateDocument } from '#shared/show/saved/library-check'
import { preparePersistedProjects } from '#shared/show/saved/saved-form'
import { isMissing } from '../storage/files'
import { SerialQueue } from '../storage/serial-queue'
import type { Log, StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'
import { createMediaIdReader } from './saved-media-ids'

const STATE_VERSION = 1
/** The largest library accepted, in UTF-8 bytes of its own text. */
export const MAX_STATE_BYTES = 50 * 1024 * 1024

export interface SavedLibraryOptions {
  file: string
  storage: StateStorage
  log: Log
  /** Mends a library that was read before the page sees it; the page saves the result with its next snapshot. */
  repair?: (data: PersistedState) => PersistedState | Promise<PersistedState>
  /** The newest version was not found or is refused. What only that one names must outlive the next save. */
  keepMusic?: () => Promise<void>
  now?: () => Date
}

/** The operator's whole library in one file, which the page reads once and replaces after each change. */
export class SavedLibrary {
  /** Holds every write of the file, and the clean-up of media that must not overlap one. */
  readonly writes = new SerialQueue()
  /**
   * Every media identifier that the file, its backup or a refused version names, damaged or not; rejects when
   * one of them can't be read. Ask inside a step of `writes`, so that no save replaces a file between the two reads.
   */
  readonly savedMediaIds: () => Promise<ReadonlySet<string>>
  readonly #options: SavedLibraryOptions
  #file: 'unread' | 'usable' | 'unusable' = 'unread'
  /** The version of the file that this run has opened or written itself; any other is kept before a save. */
  #own: string | null = null
  #loaded = false

  constructor(options: SavedLibraryOptions) {
    this.#options = options
    this.savedMediaIds = createMediaIdReader(options.file)
  }

  /** A load has succeeded in this run, be it that there was nothing to load. */
  get loaded(): boolean {
    return this.#loaded
  }

  /** Refuses shows with which the library could not be saved any more. */
  async requireRoom(shows: readonly Project[]): Promise<void> {
    const saved = await stat(this.#options.file).catch(() => null)
    const added = JSON.stringify(preparePersistedProjects(shows, { omitCachedLevels: true }))
    if ((saved?.size ?? 0) + Buffer.byteLength(added) <= MAX_STATE_BYTES) return
    throw new Error(t('导入后播放器数据将超过保存上限，请先删除不再需要的演出'))
  }

  readonly loadState = async (): Promise<LoadedState> => {
    const stored = await this.writes.run(() => this.#read())
    if (stored.state === 'missing') {
      this.#loaded = true
      return { version: STATE_VERSION, data: null, updatedAt: null }
    }
    const { data, updatedAt } = stored.value
    const repaired = await this.#repair(data)
    this.#loaded = true
    return {
      version: STATE_VERSION,
      data: repaired,
      updatedAt: typeof updatedAt === 'string' ? updatedAt : null,
      ...(stored.newest !== 'read' && { insteadOf: stored.newest }),
    }
  }

  readonly saveState = async (value: unknown): Promise<SavedState> => {
    if (this.#file === 'unusable') throw unusable()
    if (!isLoadablePersistedState(value)) throw new Error(t('项目数据格式无效，已保留原有项目和备份'))
    const data = serialise(value)
    if (Buffer.byteLength(data) > MAX_STATE_BYTES) throw new Error(t('播放器数据超过保存上限'))
    const updatedAt = (this.#options.now?.() ?? new Date()).toISOString()
    const text = `{"version":${STATE_VERSION},"data":${data},"updatedAt":"${updatedAt}"}`
    await this.writes.run(async () => {
      // A page that saves without having loaded must not replace a library that nobody could read.
      if (this.#file === 'unread') await this.#read()
      if (this.#file === 'unusable') throw unusable()
      const { file, storage } = this.#options
      const present = await versionOf(file)
      if (present !== null && present !== this.#own) await storage.keepRefused(file)
      await storage.atomicWriteSerializedJson(file, text)
      this.#own = await versionOf(file).catch(() => null)
    })
    return { ok: true, updatedAt }
  }

  async #repair(data: PersistedState): Promise<PersistedState> {
    try {
      return (await this.#options.repair?.(data)) ?? data
    } catch (error) {
      // The page starts without its library then, and must not save over it.
      this.#file = 'unusable'
      throw error
    }
  }

  async #read() {
    const { file, storage, log, keepMusic } = this.#options
    const version = await versionOf(file)
    const stored = await storage.readJson(file, isPersistedStateDocument)
    if (stored.state === 'unusable') {
      this.#file = 'unusable'
      for (const { path, cause } of stored.copies) log(`${t('项目数据读取失败')}：${path}`, cause)
      throw unusable()
    }
    const isNewest = stored.state === 'valid' && stored.newest === 'read'
    if (!isNewest) await keepMusic?.()
    this.#own = isNewest ? version : null
    this.#file = 'usable'
    return stored
  }
}

/** Tells one version of a file from the next; null without a file. */
async function versionOf(file: string): Promise<string | null> {
  try {
    const { size, mtimeMs } = await stat(file)
    return `${size} ${mtimeMs}`
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

const unusable = () => new Error(t('项目数据读取失败，原文件和备份已保留，请恢复备份后重新启动软件'))

function serialise(value: PersistedState): string {
  try {
    return JSON.stringify(value)
  } catch (cause) {
    throw new Error(t('播放器数据无法序列化'), { cause })
  }
}
