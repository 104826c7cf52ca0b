import { lstat, rm, rmdir } from 'node:fs/promises'
import { dirname, join, normalize, sep } from 'node:path'
import { t } from '../text/localization'
import { CACHE_FOLDERS, digestOf, exists, isInside, isOwned, refuseLinks } from './owned-files'
import type { MovedFile } from './records'

const deferred = () => Object.assign(new Error(t('原工程清理已暂缓')), { code: 'storage_cleanup_deferred' })

interface Retirement {
  readonly source: string
  readonly target: string
  readonly files: readonly MovedFile[]
  shouldContinue(): boolean
}

/**
 * Removes the old copy, file by file: only what the move has listed, and only while it is the same on both
 * sides. `finished` is false when something else was more important; the next call goes on from there.
 */
export async function retireOldCopy({ source, target, files, shouldContinue }: Retirement) {
  let removed = 0
  const folders = new Set<string>()
  const check = () => {
    if (!shouldContinue()) throw deferred()
  }
  try {
    for (const file of files) {
      check()
      const [old, fresh] = placesOf(file, source, target)
      // What the new store has lost meanwhile is only here.
      if (!(await exists(old)) || !(await exists(fresh))) continue
      await refuseLinks(dirname(old))
      await refuseLinks(dirname(fresh))
      const facts = await lstat(old)
      if (!facts.isFile() || facts.size !== file.size || facts.mtimeMs !== file.mtimeMs) continue
      if ((await digestOf(fresh, check)) !== file.sha256 || (await digestOf(old, check)) !== file.sha256)
        continue
      check()
      await rm(old)
      removed += 1
      for (let folder = dirname(old); isInside(source, folder); folder = dirname(folder)) folders.add(folder)
    }
    check()
  } catch (error) {
    if ((error as { code?: unknown }).code === 'storage_cleanup_deferred') return { removed, finished: false }
    throw error
  }
  for (const cache of CACHE_FOLDERS) await rm(join(source, cache), { recursive: true, force: true })
  const deepestFirst = [...folders].sort((a, b) => b.length - a.length)
  for (const folder of deepestFirst) await rmdir(folder).catch(() => {})
  return { removed, finished: true }
}

/** A record is outside input: a path in it may lead anywhere. */
function placesOf({ relative }: MovedFile, source: string, target: string): readonly [string, string] {
  const valid = typeof relative === 'string' && relative === normalize(relative)
  if (!valid || !isOwned(relative.split(sep)[0]!)) throw new Error(t('旧工程清理记录无效，已停止清理'))
  const places = [join(source, relative), join(target, relative)] as const
  if (!isInside(source, places[0]) || !isInside(target, places[1])) throw new Error(t('旧工程清理路径无效'))
  return places
}
