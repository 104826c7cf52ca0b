/*
 * Walks the chosen files and folders and gathers the real path and size of each importable file,
 * along with errors that can be shown. One recursive visit handles files and folders alike, while
 * a map of sizes, a set of visited folders and a flag for a full list are shared by the whole
 * search. Paths come out in the order in which they were first met.
 */
import type { Dirent } from 'node:fs'
import { readdir, realpath, stat } from 'node:fs/promises'
import { basename, extname, isAbsolute, join } from 'node:path'
import { INPUT_EXTENSIONS, MAX_IMPORT_COUNT } from '#shared/media/formats'
import type { AudioImportError } from '#shared/media/records'
import { cueNameCollator } from '#shared/text/collator'
import type { Log } from '../../storage/state-storage'
import { t } from '../../text/localization'

const MAX_DEPTH = 32

export interface Discovery {
  /** Real paths of files that can be imported. */
  paths: string[]
  /** The bytes of each. */
  sizes: number[]
  errors: AudioImportError[]
}

export const extensionOf = (path: string): string => extname(path).toLowerCase()
const isImportable = (path: string) => INPUT_EXTENSIONS.has(extensionOf(path))

/** Finds what can be imported below the chosen files and folders, at most 1000 files. */
export async function collectAudioInputPaths(
  chosen: readonly unknown[],
  { log }: { log: Log },
): Promise<Discovery> {
  const roots = [
    ...new Set(chosen.filter((item) => typeof item === 'string' && isAbsolute(item)) as string[]),
  ]
  const sizes = new Map<string, number>()
  const visited = new Set<string>()
  const errors: AudioImportError[] = []
  let full = false

  // The flag keeps the error to a single entry and also ends the loops over folders and roots.
  const tooMany = () => {
    if (!full) {
      errors.push({
        code: 'too_many_files',
        message: t('单次最多导入 {0} 首音乐', [MAX_IMPORT_COUNT]),
      })
    }
    full = true
  }

  /** True when the item is, or holds, a file to import; only a chosen item says why it is not. */
  async function visit(item: string, depth: number): Promise<boolean> {
    const report = (code: AudioImportError['code'], message: string) => {
      errors.push({ fileName: basename(item) || item, code, message: t(message) })
      return false
    }
    const chosenItself = depth === 0
    try {
      // Links are resolved first, so a file reached by two ways has one key in the map and is
      // listed once.
      const path = await realpath(item)
      const status = await stat(path)
      if (status.isFile()) {
        if (!isImportable(path)) {
          return chosenItself
            ? report('unsupported_type', '不支持此格式，请导入音频或常见视频文件（如 MP4、MOV、MKV）')
            : false
        }
        // A path that is already listed does not count as one too many, even when the list is
        // full.
        if (!sizes.has(path) && sizes.size >= MAX_IMPORT_COUNT) tooMany()
        else sizes.set(path, status.size)
        // True also for a file beyond the limit, so that its folder is not called empty.
        return true
      }
      if (!status.isDirectory()) return report('not_file', '选择内容不是文件或文件夹')
      // A folder met before is passed over without an error, which also ends cycles.
      if (depth > MAX_DEPTH || visited.has(path)) return false
      visited.add(path)
      const entries = await readdir(path, { withFileTypes: true })
      const found = await visitAll(path, entries, depth + 1)
      return found || !chosenItself || report('empty_directory', '文件夹中没有可导入的音乐')
    } catch (error) {
      log(t('读取导入内容失败：{0}', [basename(item) || item]), error)
      return report('unreadable_path', '无法读取此文件或文件夹')
    }
  }

  async function visitAll(folder: string, entries: Dirent[], depth: number): Promise<boolean> {
    let found = false
    entries.sort((one, other) => cueNameCollator.compare(one.name, other.name))
    for (const entry of entries) {
      // What macOS lays beside each file on a foreign disk bears the song's name, and holds no sound.
      if (entry.name.startsWith('._')) continue
      // A link inside a folder counts as neither file nor folder here and is skipped; a link that
      // was chosen itself is followed.
      if (!entry.isDirectory() && !(entry.isFile() && isImportable(entry.name))) continue
      if (full) break
      // The visit stands before the "or", since an earlier find would otherwise skip it.
      found = (await visit(join(folder, entry.name), depth)) || found
    }
    return found
  }

  for (const root of roots.slice(0, MAX_IMPORT_COUNT)) {
    if (full) break
    await visit(root, 0)
  }
  if (roots.length > MAX_IMPORT_COUNT) tooMany()
  return { paths: [...sizes.keys()], sizes: [...sizes.values()], errors }
}
