import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { isRecord } from '#shared/values'
import { isMissing } from '../storage/files'
import { refusedOf } from '../storage/refused-versions'
import type { StateStorage } from '../storage/state-storage'
import { t } from '../text/localization'

const FOLDERS = new Set(['media', 'waveform-details', 'pro-audio', 'pro-remote', 'song-inbox'])
const FILES = new Set([
  'state.json',
  'media-index.json',
  'media-gc-candidates.json',
  'ui-preferences.json',
  'cue-quick-phrases-v1.json',
  'import-locations.json',
  'pro-sync-preferences.json',
  'pro-schedule-history.json',
  'online-lyrics-history-v1.json',
])
const SETTINGS = /^pro-settings-[A-Za-z0-9_-]+\.json$/
/** Made again from the media when it is wanted; it never moves, and goes with the old copy. */
export const CACHE_FOLDERS = ['loop-sounds']

/** What of the data folder belongs to the project; nothing else moves, and nothing else is ever removed. */
export function isOwned(name: string): boolean {
  const file = refusedOf(name) ?? (name.endsWith('.backup') ? name.slice(0, -'.backup'.length) : name)
  return FOLDERS.has(name) || FILES.has(file) || SETTINGS.test(file)
}

/** One file of the project, by its path below the store. */
export interface OwnedFile {
  readonly relative: string
  readonly size: number
  readonly mtimeMs: number
  readonly atimeMs: number
}

/** The path lies strictly below the folder. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** A link on the way would let a move write, or remove, somewhere else. */
export async function refuseLinks(folder: string): Promise<void> {
  for (let path = resolve(folder); ; path = dirname(path)) {
    const facts = await lstat(path)
    if (facts.isSymbolicLink() || !facts.isDirectory()) {
      throw new Error(t('工程目录不能使用快捷方式、链接或非文件夹路径'))
    }
    if (dirname(path) === path) return
  }
}

/** Everything that a move takes along, in one order. Empty folders are left behind. */
export async function listOwnedFiles(store: string, signal?: AbortSignal): Promise<OwnedFile[]> {
  const found: OwnedFile[] = []
  async function walk(path: string): Promise<void> {
    signal?.throwIfAborted()
    if (!isInside(store, path)) throw new Error(t('工程路径无效'))
    const facts = await lstat(path)
    if (facts.isSymbolicLink()) throw new Error(t('工程中含有链接文件，请先恢复为普通文件后再迁移'))
    if (facts.isDirectory()) {
      for (const name of (await readdir(path)).sort()) await walk(join(path, name))
    } else if (facts.isFile()) {
      const { size, mtimeMs, atimeMs } = facts
      found.push({ relative: relative(store, path), size, mtimeMs, atimeMs })
    } else {
      throw new Error(t('工程中含有不支持迁移的文件类型'))
    }
  }
  for (const name of (await readdir(store)).sort()) if (isOwned(name)) await walk(join(store, name))
  return found
}

/** The file's SHA-256. `check` runs between its pieces and throws when the work is to end. */
export async function digestOf(path: string, check: () => void): Promise<string> {
  const hash = createHash('sha256')
  check()
  for await (const piece of createReadStream(path)) {
    hash.update(piece)
    check()
  }
  return hash.digest('hex')
}

const isLibrary = (value: unknown): value is object =>
  isRecord(value) && value.version === 1 && isRecord(value.data) && Array.isArray(value.data.projects)
const isMediaIndex = (value: unknown): value is object =>
  isRecord(value) && value.version === 1 && isRecord(value.files)

/** A store whose library or media index can't be read is neither moved nor trusted. */
export async function validateStore(storage: StateStorage, store: string): Promise<void> {
  const documents = [
    ['state.json', isLibrary],
    ['media-index.json', isMediaIndex],
  ] as const
  for (const [name, accepts] of documents) {
    const file = join(store, name)
    const stored = await storage.readJson(file, accepts)
    if (stored.state !== 'unusable') continue
    throw new Error(t('文件读取失败，原内容已保留：{0}', [file]), { cause: stored.copies[0]?.cause })
  }
}

export async function exists(path: string): Promise<boolean> {
  try {
    await lstat(path)
    return true
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}
