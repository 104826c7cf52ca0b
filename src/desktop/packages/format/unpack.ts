import { createReadStream, createWriteStream } from 'node:fs'
import { type FileHandle, open, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { errorCode } from '../../storage/files'
import { diskBudget } from '../../system/disk-budget'
import { t } from '../../text/localization'
import { checkTransfer } from '../transfers/cancellation'
import { BLOCK_SIZE, MAX_MANIFEST_BYTES } from './limits'
import { MANIFEST_ENTRY } from './manifest'
import type { ArchiveEntry } from './scan-tar'
import { readTarHeader } from './tar-header'

const GUNZIP_BYTES = 256 * 1024
const PIECE_BYTES = 1024 * 1024
const SMALLEST_ARCHIVE = 1024

export interface UnpackRequest {
  readonly path: string
  /** A new file, which gets the unpacked bytes. */
  readonly archive: string
  readonly limit: number
}

/** Every byte is counted before it reaches the disk, so that a small file can't fill it. */
export async function unpack({ path, archive, limit }: UnpackRequest): Promise<void> {
  // A pipe of this name would never end.
  if (!(await stat(path)).isFile()) throw new Error(t('请选择有效的 .ombrix 演出包'))
  const folder = dirname(archive)
  const budget = await diskBudget(folder)
  const full = () => Object.assign(new Error(t('磁盘可用空间不足，请释放空间后重试')), { code: 'ENOSPC' })
  if (budget < SMALLEST_ARCHIVE) throw full()
  let total = 0
  const begin = Buffer.alloc(BLOCK_SIZE)
  const count = new Transform({
    transform(chunk: Buffer, _, done) {
      if (total < BLOCK_SIZE) chunk.copy(begin, total)
      const isFirst = total < BLOCK_SIZE && total + chunk.length >= BLOCK_SIZE
      total += chunk.length
      // Our own packages begin with it.
      const header = isFirst ? readTarHeader(begin) : null
      if (header?.name === MANIFEST_ENTRY && header.size > MAX_MANIFEST_BYTES) {
        return done(new Error(t('演出设置数据超过导入上限')))
      }
      if (total > budget) done(full())
      else if (total > limit) done(new Error(t('演出压缩包解压大小超过导入上限')))
      else done(null, chunk)
    },
  })
  try {
    await pipeline(
      createReadStream(path, { highWaterMark: GUNZIP_BYTES }),
      createGunzip({ chunkSize: GUNZIP_BYTES }),
      count,
      createWriteStream(archive, { flags: 'wx', mode: 0o600, highWaterMark: PIECE_BYTES }),
    )
  } catch (error) {
    if (errorCode(error)?.startsWith('Z_')) {
      throw new Error(t('演出包不完整或已损坏，请重新复制文件后再导入'), { cause: error })
    }
    if ((error as NodeJS.ErrnoException).syscall === 'read') {
      throw new Error(t('无法读取演出包，请检查它所在的磁盘后重试'), { cause: error })
    }
    throw error
  }
}

/** The parsed text of the manifest. */
export async function readManifest(
  archive: string,
  entries: ReadonlyMap<string, ArchiveEntry>,
  signal: AbortSignal | undefined,
): Promise<unknown> {
  const entry = entries.get(MANIFEST_ENTRY)
  if (!entry) throw new Error(t('演出压缩包缺少项目设置'))
  checkTransfer(signal)
  if (entry.size > MAX_MANIFEST_BYTES) throw new Error(t('演出设置数据超过导入上限'))
  const file = await open(archive)
  try {
    const text = await readWhole(file, entry, signal)
    return JSON.parse(text.toString('utf8'))
  } catch (error) {
    if (error instanceof SyntaxError) throw new Error(t('演出压缩包的项目设置已损坏'), { cause: error })
    throw error
  } finally {
    await file.close()
  }
}

async function readWhole(
  file: FileHandle,
  { size, dataOffset }: ArchiveEntry,
  signal: AbortSignal | undefined,
): Promise<Buffer> {
  const bytes = Buffer.alloc(size)
  for (let at = 0; at < size; ) {
    checkTransfer(signal)
    const { bytesRead } = await file.read(bytes, at, size - at, dataOffset + at)
    if (bytesRead === 0) throw new Error(t('演出设置数据读取不完整'))
    at += bytesRead
  }
  return bytes
}

/** Copies one file of the archive into a new file. */
export async function copyEntry(
  archive: string,
  { size, dataOffset }: ArchiveEntry,
  path: string,
  signal: AbortSignal | undefined,
): Promise<void> {
  checkTransfer(signal)
  // A stream can't read an empty range: its end is the last byte of it.
  if (size === 0) return writeFile(path, '', { flag: 'wx', mode: 0o600 })
  await pipeline(
    createReadStream(archive, { start: dataOffset, end: dataOffset + size - 1, highWaterMark: PIECE_BYTES }),
    createWriteStream(path, { flags: 'wx', mode: 0o600, highWaterMark: PIECE_BYTES }),
    { signal },
  )
}
