import { cueNameCollator } from '#shared/text/collator'
import { checkImportSignal, importCanceled } from '../audio-errors'

export interface DroppedEntry {
  readonly file: File
  /** Absent where the browser gives none; a folder is known by it alone. */
  readonly entry: FileSystemEntry | null
}

/** What was dropped; to be taken within the drop event, since the browser forgets it after that. */
export function snapshotDroppedEntries(transfer: Pick<DataTransfer, 'files' | 'items'>): DroppedEntry[] {
  const items = Array.from(transfer.items).filter(({ kind }) => kind === 'file')
  return Array.from(transfer.files, (file, at) => ({
    file,
    entry: items[at]?.webkitGetAsEntry?.() ?? null,
  }))
}

/** One answer of the browser's file system, or its failure; none waits longer than the import lives. */
async function readDroppedEntry<Value>(
  read: (done: (value: Value) => void, failed: (error: unknown) => void) => void,
  signal: AbortSignal,
): Promise<Value> {
  checkImportSignal(signal)
  let abort = () => {}
  try {
    return await new Promise<Value>((resolve, reject) => {
      abort = () => reject(importCanceled())
      signal.addEventListener('abort', abort)
      read(resolve, reject)
    })
  } finally {
    signal.removeEventListener('abort', abort)
  }
}

const isFile = (entry: FileSystemEntry): entry is FileSystemFileEntry => entry.isFile
const isFolder = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory

/** Every file below an entry, folder by folder, with "2" before "10". */
export async function droppedEntryFiles(entry: FileSystemEntry, signal: AbortSignal): Promise<File[]> {
  if (isFile(entry)) return [await readDroppedEntry<File>((done, failed) => entry.file(done, failed), signal)]
  if (!isFolder(entry)) return []
  const reader = entry.createReader()
  const children: FileSystemEntry[] = []
  // A folder answers in pieces; only an empty one is the last.
  for (;;) {
    const piece = await readDroppedEntry<FileSystemEntry[]>(
      (done, failed) => reader.readEntries(done, failed),
      signal,
    )
    if (piece.length === 0) break
    children.push(...piece)
  }
  children.sort((one, other) => cueNameCollator.compare(one.name, other.name))
  const files: File[] = []
  for (const child of children) files.push(...(await droppedEntryFiles(child, signal)))
  return files
}
