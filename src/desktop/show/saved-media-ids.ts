import { type Files, isMissing, nodeFiles } from '../storage/files'
import { refusedVersions } from '../storage/refused-versions'
import { backupOf } from '../storage/state-storage'

/**
 * Finds the media that a library file, its backup and its refused versions name in their raw text; remembers it
 * until one of them changes.
 */
export function createMediaIdReader(
  file: string,
  files: Pick<Files, 'readFile' | 'stat'> = nodeFiles,
): () => Promise<ReadonlySet<string>> {
  let remembered: { versions: string; ids: ReadonlySet<string> } | undefined

  return async () => {
    const copies = [file, backupOf(file), ...(await refusedVersions(file))]
    const versions = (await Promise.all(copies.map((path) => versionOf(files, path)))).join(' ')
    if (remembered?.versions === versions) return remembered.ids
    const ids = new Set<string>()
    for (const path of copies) {
      for (const id of (await readBytes(files, path)).match(/[a-f0-9]{64}/g) ?? []) ids.add(id)
    }
    remembered = { versions, ids }
    return ids
  }
}

async function versionOf(files: Pick<Files, 'stat'>, path: string): Promise<string> {
  try {
    const { ino, size, mtimeMs, ctimeMs } = await files.stat(path)
    return [ino, size, mtimeMs, ctimeMs].join('-')
  } catch (error) {
    if (isMissing(error)) return 'missing'
    throw error
  }
}

/** Latin-1 keeps every byte as one character, so that text cut off in the middle of one is no failure. */
async function readBytes(files: Pick<Files, 'readFile'>, path: string): Promise<string> {
  try {
    return await files.readFile(path, 'latin1')
  } catch (error) {
    if (isMissing(error)) return ''
    throw error
  }
}
