import type { Stats } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { INPUT_EXTENSIONS, MAX_IMPORT_COUNT } from '#shared/media/formats'
import { abortable, throwIfAborted } from '../../jobs/cancellation'
import { extensionOf } from './discovery'

export interface ImportRoot {
  name: string
  isDirectory: boolean
  path: string
}

/** The dropped folders, and files of a kind that can be imported, in the order of the drop. */
export async function inspectAudioImportRoots(
  paths: readonly string[],
  signal?: AbortSignal,
): Promise<ImportRoot[]> {
  const roots: ImportRoot[] = []
  for (const path of paths.slice(0, MAX_IMPORT_COUNT)) {
    throwIfAborted(signal)
    const found = await abortable(examine(path), signal)
    if (!found) continue
    const isDirectory = found.status.isDirectory()
    const isImportable = found.status.isFile() && INPUT_EXTENSIONS.has(extensionOf(found.path))
    if (isDirectory || isImportable) roots.push({ name: basename(path), isDirectory, path })
  }
  return roots
}

async function examine(path: string): Promise<{ path: string; status: Stats } | null> {
  try {
    const real = await realpath(path)
    return { path: real, status: await stat(real) }
  } catch {
    return null
  }
}
