/*
 * Builds what a picker shows of a single folder: the path itself is checked first, then its
 * entries are walked one by one, and the kept ones are sorted at the end. Subfolders are named but
 * not entered.
 */
import { lstat, opendir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { LyricsDirectoryListing, LyricsItem } from '#shared/lyrics/import'
import { cueNameCollator } from '#shared/text/collator'
import type { ImportLimits } from './limits'
import { isLrcName } from './paths'

/** The folders and lyrics files of a folder, folders first. Links and hidden entries are left out. */
export async function listLyrics({
  path,
  limits: { visited, visible },
}: {
  path: string
  limits: ImportLimits
}): Promise<LyricsDirectoryListing> {
  if (!(await lstat(path)).isDirectory()) throw new Error('请选择普通文件夹，不支持快捷方式或符号链接')
  const items: LyricsItem[] = []
  let seen = 0
  let truncated = false
  for await (const entry of await opendir(path)) {
    seen += 1
    const kind = entry.isDirectory() ? 'directory' : entry.isFile() && isLrcName(entry.name) ? 'file' : null
    const isItem = kind !== null && !entry.name.startsWith('.')
    // The count is taken before the push: with visible at 2000, exactly 2000 items are a whole
    // listing and a 2001st marks it truncated. Sorting comes later, so a cut listing holds the
    // first found, not the first by name.
    truncated = seen > visited || (isItem && items.length === visible)
    if (truncated) break
    if (isItem) items.push({ name: entry.name, path: join(path, entry.name), kind })
  }
  items.sort((a, b) =>
    a.kind === b.kind ? cueNameCollator.compare(a.name, b.name) : a.kind < b.kind ? -1 : 1,
  )
  const parent = dirname(path)
  // The dirname of a root is the root itself, so null means there is no way up.
  return { path, parent: parent === path ? null : parent, items, truncated }
}
