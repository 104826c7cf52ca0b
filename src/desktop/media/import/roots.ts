import { basename } from 'node:path'
import { INPUT_EXTENSIONS, MAX_IMPORT_COUNT } from '#shared/media/formats'
import { look } from '../../foreign/look'
import { extensionOf } from './discovery'

export interface ImportRoot {
  name: string
  isDirectory: boolean
  path: string
}

/** The dropped folders, and files of a kind that can be imported, in the order of the drop. */
export async function inspectAudioImportRoots(paths: readonly string[]): Promise<ImportRoot[]> {
  const roots: ImportRoot[] = []
  for (const path of paths.slice(0, MAX_IMPORT_COUNT)) {
    const found = await look(path).catch(() => null)
    if (!found) continue
    const isDirectory = found.isFolder
    const isImportable = found.isFile && INPUT_EXTENSIONS.has(extensionOf(found.path))
    if (isDirectory || isImportable) roots.push({ name: basename(path), isDirectory, path })
  }
  return roots
}
