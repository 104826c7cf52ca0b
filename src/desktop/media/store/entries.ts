import { basename, extname } from 'node:path'
import { isMediaId } from '#shared/identifiers'
import { mediaAddress } from '#shared/media/address'
import type { ImportedMedia } from '#shared/media/records'
import { isRecord } from '#shared/values'
import type { MediaEntry, MediaFiles, MediaIndex } from './records'

/** Only such an entry is ever resolved: its name can't lead out of the store's folder. */
export function validMediaEntry(id: string, entry: unknown): entry is MediaEntry {
  if (!isMediaId(id) || !isRecord(entry) || entry.id !== id) return false
  const { storedName } = entry
  return (
    typeof storedName === 'string' &&
    storedName === basename(storedName) &&
    !storedName.includes('\\') &&
    storedName.startsWith(`${id}.`)
  )
}

export function isMediaIndex(value: unknown): value is MediaIndex {
  return isRecord(value) && value.version === 1 && isRecord(value.files)
}

export function usableEntries(files: Readonly<Record<string, unknown>>): MediaFiles {
  const usable: MediaFiles = {}
  for (const [id, entry] of Object.entries(files)) {
    if (validMediaEntry(id, entry)) usable[id] = entry
  }
  return usable
}

/** The entry as the page gets it, under the name that this request met. */
export function importedMedia(entry: MediaEntry, sourceName: string): ImportedMedia {
  const fileName = basename(sourceName)
  const extension = extname(fileName)
  return {
    id: entry.id,
    name: basename(fileName, extension),
    fileName,
    extension: extension.toLowerCase(),
    mimeType: entry.mimeType,
    size: entry.size,
    lastModified: entry.lastModified,
    url: mediaAddress(entry.id),
    ...(entry.formatLabel ? { formatLabel: entry.formatLabel } : {}),
  }
}
