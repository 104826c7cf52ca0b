import { createHash, randomUUID } from 'node:crypto'
import { type FileHandle, open, readdir, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { abortable, throwIfAborted } from '../../jobs/cancellation'
import { audioError } from '../../jobs/errors'
import { errorCode, renameFresh } from '../../storage/files'
import { requireDiskSpace } from '../../system/disk-budget'

const CHUNK_BYTES = 1024 * 1024
const TEMPORARY = /^\.import-[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}\.part$/

export interface FileWork {
  signal?: AbortSignal
  /** Bytes of the file that are done. */
  onProgress?: (bytes: number) => void
}

/** Bytes that lie in the store's folder already, but under no name that counts. */
export interface ReceivedFile {
  id: string
  /** Gives the file its name, in place of whatever has it now. */
  commit: (destination: string) => Promise<void>
  /** Removes it; without effect after `commit`. */
  discard: () => Promise<void>
}

/** The next part is read while the last one is hashed and written. */
async function readThrough(
  source: FileHandle,
  take: (bytes: Buffer) => unknown,
  { signal, onProgress }: FileWork,
): Promise<number> {
  const buffers = [Buffer.allocUnsafe(CHUNK_BYTES), Buffer.allocUnsafe(CHUNK_BYTES)] as const
  let done = 0
  let turn = 0
  const read = () => source.read(buffers[turn === 0 ? 0 : 1], 0, CHUNK_BYTES, null)
  let reading = read()
  for (;;) {
    const { bytesRead, buffer } = await reading
    throwIfAborted(signal)
    if (bytesRead === 0) return done
    turn = 1 - turn
    reading = read()
    // Where a disk is pulled out, it fails while the bytes before it are still being taken.
    reading.catch(() => {})
    try {
      await take(buffer.subarray(0, bytesRead))
    } catch (error) {
      await reading.catch(() => {})
      throw error
    }
    done += bytesRead
    onProgress?.(done)
  }
}

async function openToRead(path: string, signal?: AbortSignal): Promise<FileHandle> {
  throwIfAborted(signal)
  return abortable(open(path, 'r'), signal, (late) => late.close())
}

/** The SHA-256 of a file as its media identifier. */
export async function hashImportFile(path: string, work: FileWork = {}): Promise<string> {
  const source = await openToRead(path, work.signal)
  const hash = createHash('sha256')
  try {
    await readThrough(source, (bytes) => hash.update(bytes), work)
  } finally {
    await source.close()
  }
  return hash.digest('hex')
}

/** How large a file was, and when it was changed. */
export interface FileState {
  size: number
  mtimeMs: number
}

export interface CopyRequest {
  source: string
  /** A new file. */
  target: string
  /** The source as it was seen before. */
  seen: FileState
}

/**
 * Copies a file and answers its identifier, in one read. A source that something still writes to is refused, as its
 * bytes would not fit any name.
 */
export async function copyHashed(
  { source: path, target: fresh, seen }: CopyRequest,
  work: FileWork = {},
): Promise<string> {
  const source = await openToRead(path, work.signal)
  const hash = createHash('sha256')
  try {
    const target = await open(fresh, 'wx', 0o600)
    try {
      const take = async (bytes: Buffer) => {
        const writing = writeAll(target, bytes)
        hash.update(bytes)
        await writing
      }
      const size = await readThrough(source, take, work)
      const after = await source.stat()
      if (size !== seen.size || after.size !== seen.size || after.mtimeMs !== seen.mtimeMs) {
        throw audioError('检查期间素材发生变化，请重新导入', 'source_changed')
      }
      // The index that names the file outlives a power cut, and so must its bytes.
      await target.datasync()
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
  return hash.digest('hex')
}

/** Who reads the bytes: this process for files of our own, another one for all others. */
export interface FileReading {
  hash(path: string, work: FileWork): Promise<string>
  copy(request: CopyRequest, work: FileWork): Promise<string>
}

export const OWN_FILES: FileReading = { hash: hashImportFile, copy: copyHashed }

/** Copies a file into `folder` and hashes it. */
export async function receiveFile(
  source: string,
  folder: string,
  seen: FileState,
  work: FileWork = {},
  { copy }: FileReading = OWN_FILES,
): Promise<ReceivedFile> {
  await requireDiskSpace(folder, seen.size)
  const target = join(folder, `.import-${randomUUID()}.part`)
  const discard = () => rm(target, { force: true })
  try {
    const id = await copy({ source, target, seen }, work)
    return { id, commit: (destination) => renameFresh(target, destination), discard }
  } catch (error) {
    await discard().catch(() => {})
    throw error
  }
}

async function writeAll(target: FileHandle, bytes: Buffer): Promise<void> {
  let from = 0
  while (from < bytes.length) {
    const { bytesWritten } = await target.write(bytes, from)
    if (bytesWritten === 0) throw new Error('Nothing could be written')
    from += bytesWritten
  }
}

/** Leaves a complete copy with bytes of its own at `destination`, or nothing new. */
export async function copyImportFile(
  source: string,
  destination: string,
  seen: FileState,
  work: FileWork = {},
): Promise<void> {
  const received = await receiveFile(source, dirname(destination), seen, work)
  await received.commit(destination)
}

/** Gives a work file of our own its place in the store, flushed like any other; copied only between two disks. */
export async function moveImportFile(
  source: string,
  destination: string,
  work: FileWork = {},
): Promise<void> {
  throwIfAborted(work.signal)
  const file = await open(source, 'r+')
  await file.datasync().finally(() => file.close())
  try {
    await renameFresh(source, destination)
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error
    await copyImportFile(source, destination, await stat(source), work)
  }
}

/** Removes the unfinished copies that an interrupted import left in the store's folder. */
export async function cleanupImportTemps(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (TEMPORARY.test(name)) await rm(join(folder, name), { force: true })
  }
}
