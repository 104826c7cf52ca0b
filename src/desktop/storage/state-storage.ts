import { resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { t } from '../text/localization'
import { type Files, isMissing, nodeFiles, type Patiently, patientlyOn } from './files'
import { dropOldRefused, refusedName } from './refused-versions'
import { type FileText, replaceFile, secondName } from './replace-file'
import { removeLeftOvers, temporaryName } from './temporaries'
import { writeFailure } from './write-failure'

export type Log = (message: string, error?: unknown) => void

/** A copy that exists but is of no use: it can't be read, or its content is refused. */
export interface UnusableCopy {
  path: string
  reason: 'unreadable' | 'refused'
  cause: unknown
}

export type StoredJson<T> =
  | { state: 'missing' }
  /** A backup has its reason: `newest` tells what became of the file itself. */
  | { state: 'valid'; value: T; newest: 'read' | 'missing' | 'unusable' }
  | { state: 'unusable'; copies: UnusableCopy[] }

export interface StateStorageOptions {
  platform: string
  log: Log
  files?: Files
  wait?: (ms: number) => Promise<unknown>
}

export interface ReadOptions {
  /** False leaves the backup alone. */
  backup?: boolean
  /** Nothing older takes the place of a copy that can't be read. */
  insist?: boolean
}

/** A copy that can't be read is tried again for a while. */
const READ_PAUSES = [50, 150, 300, 500]

export const backupOf = (file: string): string => `${file}.backup`

/** What this run knows of the version that a file holds now. A write begins a new record. */
interface Version {
  known: boolean
  refused: boolean
}

/** Reads and replaces the JSON files of the program, each with a backup of its last good version. */
export class StateStorage {
  readonly #files: Files
  readonly #patiently: Patiently
  readonly #wait: (ms: number) => Promise<unknown>
  readonly #log: Log
  readonly #versions = new Map<string, Version>()
  readonly #cleaned = new Map<string, Promise<void>>()

  constructor(options: StateStorageOptions) {
    this.#files = options.files ?? nodeFiles
    this.#wait = options.wait ?? delay
    this.#patiently = patientlyOn(options.platform, this.#wait)
    this.#log = options.log
  }

  /** Reads the file, then its backup, and tells a missing one from one that can't be used. */
  async readJson<T>(
    file: string,
    accepts: (value: unknown) => value is T,
    { backup = true, insist = false }: ReadOptions = {},
  ): Promise<StoredJson<T>> {
    await this.#cleanOnce(file)
    const version = this.#version(file)
    const copies: UnusableCopy[] = []
    for (const path of backup ? [file, backupOf(file)] : [file]) {
      const copy = await this.#readCopy(path, accepts, READ_PAUSES)
      if (path === file) {
        version.known = true
        if (copy !== null && 'reason' in copy) version.refused = true
      }
      if (copy === null) continue
      if ('reason' in copy) {
        copies.push(copy)
        if (insist && copy.reason === 'unreadable') break
        continue
      }
      for (const { path, cause } of copies) this.#log(t('文件无法使用，已改用备份：{0}', [path]), cause)
      const newest = path === file ? 'read' : copies.length > 0 ? 'unusable' : 'missing'
      return { state: 'valid', value: copy.value, newest }
    }
    return copies.length > 0 ? { state: 'unusable', copies } : { state: 'missing' }
  }

  /**
   * The file's value, or its backup's, or the fallback. Never rejects, unless `isLost` says that a copy which
   * can't be used may still hold what the fallback would replace.
   */
  async loadJson<T, F>(
    file: string,
    fallback: F,
    accepts: (value: unknown) => value is T,
    { isLost = () => true }: { isLost?: (copy: UnusableCopy) => boolean } = {},
  ): Promise<T | F> {
    const stored = await this.readJson(file, accepts)
    if (stored.state === 'valid') return stored.value
    if (stored.state === 'missing') return fallback
    const kept = stored.copies.find((copy) => !isLost(copy))
    const message = kept ? '文件读取失败，原内容已保留：{0}' : '文件无法使用，已改用默认内容：{0}'
    for (const { path, cause } of stored.copies) this.#log(t(message, [path]), cause)
    if (kept) throw new Error(t(message, [kept.path]), { cause: kept.cause })
    return fallback
  }

  async atomicWriteJson(file: string, value: unknown): Promise<void> {
    const text = JSON.stringify(value)
    if (text === undefined) throw new TypeError(`No JSON value for ${file}`)
    await this.atomicWriteSerializedJson(file, text)
  }

  /** Replaces the file and keeps its last good version as the backup. One that was not opened is kept beside both. */
  async atomicWriteSerializedJson(file: string, text: FileText): Promise<void> {
    await this.#cleanOnce(file)
    const isGood = await this.#isGood(file)
    if (!isGood) await this.keepRefused(file)
    await this.#replace(file, text, isGood ? backupOf(file) : undefined)
    this.#versions.set(resolve(file), { known: true, refused: false })
  }

  /** Replaces a file that has no backup. */
  async writeAtomic(file: string, text: string): Promise<void> {
    await this.#cleanOnce(file)
    await this.#replace(file, text)
  }

  /** Makes the backup hold this text, which the caller knows to be good. */
  async refreshJsonBackup(file: string, text: string): Promise<void> {
    await this.#cleanOnce(file)
    await this.#replace(backupOf(file), text)
  }

  /** Keeps what the file holds now beside it, under the time of its last change, so that it outlives the next write. */
  async keepRefused(file: string): Promise<void> {
    const second = temporaryName(file)
    try {
      if (!(await secondName(this.#files, file, second))) return
      const kept = refusedName(file, (await this.#files.stat(file)).mtime)
      await this.#patiently(() => this.#files.rename(second, kept))
      await dropOldRefused(file, kept, this.#files)
    } catch (error) {
      throw writeFailure(error)
    } finally {
      await this.#files.rm(second, { force: true }).catch(() => {})
    }
  }

  async #replace(file: string, text: FileText, keepAs?: string): Promise<void> {
    try {
      await replaceFile(file, text, {
        files: this.#files,
        patiently: this.#patiently,
        keepAs,
        onKeepFailed: (error) => this.#log(t('文件已保存，但备份未能更新：{0}', [file]), error),
      })
    } catch (error) {
      throw writeFailure(error)
    }
  }

  #version(file: string): Version {
    const key = resolve(file)
    let version = this.#versions.get(key)
    if (!version) {
      version = { known: false, refused: false }
      this.#versions.set(key, version)
    }
    return version
  }

  /** A damaged file must never push out a good backup. */
  async #isGood(file: string): Promise<boolean> {
    const version = this.#version(file)
    if (!version.known) {
      const copy = await this.#readCopy(file, (value): value is unknown => value !== undefined)
      version.known = true
      version.refused = copy !== null && 'reason' in copy
    }
    return !version.refused
  }

  /** Null stands for a missing file. */
  async #readCopy<T>(
    path: string,
    accepts: (value: unknown) => value is T,
    [pause, ...pauses]: readonly number[] = [],
  ): Promise<{ value: T } | UnusableCopy | null> {
    let text: string
    try {
      text = await this.#patiently(() => this.#files.readFile(path, 'utf8'))
    } catch (cause) {
      if (isMissing(cause)) return null
      if (pause === undefined) return { path, reason: 'unreadable', cause }
      await this.#wait(pause)
      return this.#readCopy(path, accepts, pauses)
    }
    try {
      const value: unknown = JSON.parse(text)
      if (accepts(value)) return { value }
      return { path, reason: 'refused', cause: new Error('The content does not have the expected form') }
    } catch (cause) {
      return { path, reason: 'refused', cause }
    }
  }

  #cleanOnce(file: string): Promise<void> {
    const key = resolve(file)
    let cleaned = this.#cleaned.get(key)
    if (!cleaned) {
      cleaned = removeLeftOvers(this.#files, file).catch((error) => {
        if (!isMissing(error)) this.#log(t('清理未完成的写入失败：{0}', [file]), error)
      })
      this.#cleaned.set(key, cleaned)
    }
    return cleaned
  }
}
