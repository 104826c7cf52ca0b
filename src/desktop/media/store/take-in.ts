import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { audioError } from '../../jobs/errors'
import { sameFile } from '../file-identity'
import { type FileReading, type FileWork, hashImportFile, moveImportFile, receiveFile } from './import-files'
import type { EntryPatches, MediaStore } from './media-store'
import type { MediaEntry } from './records'
import { storedFileId } from './stored-names'

export interface IncomingFile {
  path: string
  /** The name under which it is imported; its extension becomes the stored file's. */
  name: string
  status: Pick<Stats, 'size' | 'mtimeMs' | 'ino' | 'dev'>
  mimeType: string
  /** A work file of ours: it is moved, since nobody needs it where it is. */
  ours: boolean
}

export interface TakeInWork extends FileWork {
  reading: FileReading
  onCopying?: () => void
}

/**
 * Brings a file's bytes into the store, unless they lie there whole already, and answers the change
 * of the index. The caller commits it; `staged` holds what it has not committed yet.
 */
export async function takeIn(
  store: MediaStore,
  staged: EntryPatches,
  file: IncomingFile,
  work: TakeInWork,
): Promise<{ id: string; patch: Partial<MediaEntry> }> {
  const entryOf = (id: string) => {
    const live = store.entry(id)
    const patch = staged.get(id)
    return live || patch ? ({ ...live, ...patch } as MediaEntry) : null
  }
  const placeOf = (id: string) =>
    join(store.folder, entryOf(id)?.storedName ?? id + extname(file.name).toLowerCase())
  const result = (id: string, stored: boolean) => {
    const known = entryOf(id)
    const importedAt = new Date().toISOString()
    const patch: Partial<MediaEntry> = known
      ? { ...staged.get(id), importedAt, ...(stored ? { size: file.status.size } : {}) }
      : {
          id,
          storedName: id + extname(file.name).toLowerCase(),
          sourceName: file.name,
          mimeType: file.mimeType,
          size: file.status.size,
          lastModified: file.status.mtimeMs,
          importedAt,
        }
    return { id, patch }
  }

  const own = storedFileId(basename(file.path))
  const ownEntry = own && entryOf(own)
  if (own && ownEntry && (await isStoredFile(store, ownEntry, file.status))) return result(own, false)

  // Bytes of a length that the store does not know are new for certain, and read only once.
  const isNew = ![...Object.values(store.files), ...staged.values()].some(
    ({ size }) => size === file.status.size,
  )
  const known = isNew && !file.ours ? null : await work.reading.hash(file.path, work)
  if (known !== null) {
    const entry = entryOf(known)
    if (entry && (await isWhole(store, entry, work))) return result(known, false)
    if (file.ours) {
      work.onCopying?.()
      await moveImportFile(file.path, placeOf(known), work)
      return result(known, true)
    }
  }
  const received = await receiveFile(file.path, store.folder, file.status, work, work.reading)
  try {
    if (known !== null && received.id !== known) {
      throw audioError('检查期间素材发生变化，请重新导入', 'source_changed')
    }
    work.onCopying?.()
    await received.commit(placeOf(received.id))
  } catch (error) {
    await received.discard().catch(() => {})
    throw error
  }
  return result(received.id, true)
}

/** It was checked, and never touched since its import. */
const isUntouched = ({ verification, importedAt }: MediaEntry, status: Stats): boolean =>
  verification !== undefined && sameFile(verification, status) && status.mtimeMs <= Date.parse(importedAt)

/** The store's own file is brought in again, and its name can be believed without reading it. */
async function isStoredFile(
  store: MediaStore,
  entry: MediaEntry,
  given: IncomingFile['status'],
): Promise<boolean> {
  const stored = await stat(store.pathOf(entry)).catch(() => null)
  return stored?.ino === given.ino && stored.dev === given.dev && isUntouched(entry, stored)
}

/** A stored file that nobody touched, or whose bytes still fit its name. */
export async function isWhole(store: MediaStore, entry: MediaEntry, work: FileWork): Promise<boolean> {
  const path = store.pathOf(entry)
  const status = await stat(path).catch(() => null)
  if (!status?.isFile() || status.size !== entry.size) return false
  return isUntouched(entry, status) || (await hashImportFile(path, { signal: work.signal })) === entry.id
}
