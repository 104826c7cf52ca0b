import { type FileHandle, open } from 'node:fs/promises'
import { t } from '../../text/localization'
import { checkTransfer } from '../transfers/cancellation'
import { isMediaEntryName } from './check-manifest'
import { BLOCK_SIZE, MAX_MEDIA_BYTES, MAX_PACKAGE_ENTRIES } from './limits'
import { MANIFEST_ENTRY } from './manifest'
import { paddingOf, readTarHeader } from './tar-header'

const PIECE_BYTES = 65_536

/** Where the bytes of one file lie in the unpacked archive. */
export interface ArchiveEntry {
  readonly name: string
  readonly size: number
  readonly dataOffset: number
}

function require(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Error(t(message))
}

/** The files of an unpacked archive by their names; refuses one that holds anything that a package never does. */
export async function scanTar(
  path: string,
  signal?: AbortSignal,
): Promise<ReadonlyMap<string, ArchiveEntry>> {
  checkTransfer(signal)
  const file = await open(path)
  try {
    return await scan(file, signal)
  } finally {
    await file.close()
  }
}

async function scan(file: FileHandle, signal?: AbortSignal): Promise<ReadonlyMap<string, ArchiveEntry>> {
  const { size: end } = await file.stat()
  require(end % BLOCK_SIZE === 0, '演出压缩包内容不完整')
  const entries = new Map<string, ArchiveEntry>()
  const block = Buffer.alloc(BLOCK_SIZE)
  let mediaBytes = 0
  let at = 0
  while (at < end) {
    checkTransfer(signal)
    const { bytesRead } = await file.read(block, 0, BLOCK_SIZE, at)
    require(bytesRead === BLOCK_SIZE, '演出压缩包内容不完整')
    at += BLOCK_SIZE
    if (isZero(block)) {
      await requireZeros(file, at, end, signal)
      break
    }
    const header = readTarHeader(block)
    require(header, '演出压缩包结构无效')
    const { name, size } = header
    require(!header.hasPrefix, '演出压缩包包含无效路径')
    require(name !== '' && Number.isSafeInteger(size) && header.isRegularFile, '演出压缩包结构无效')
    const isMedia = isMediaEntryName(name)
    require(isMedia || name === MANIFEST_ENTRY, '演出压缩包包含无效路径')
    require(entries.size < MAX_PACKAGE_ENTRIES, '演出压缩包文件数量超过上限')
    require(!entries.has(name), '演出压缩包包含重复文件')
    require(size <= end - at, '演出压缩包内容不完整')
    entries.set(name, { name, size, dataOffset: at })
    if (isMedia) mediaBytes += size
    require(mediaBytes <= MAX_MEDIA_BYTES, '演出音乐总大小超过导入上限')
    at += size + paddingOf(size)
  }
  return entries
}

const isZero = (bytes: Buffer) => bytes.every((byte) => byte === 0)

async function requireZeros(
  file: FileHandle,
  from: number,
  end: number,
  signal?: AbortSignal,
): Promise<void> {
  const piece = Buffer.alloc(PIECE_BYTES)
  for (let at = from; at < end; ) {
    checkTransfer(signal)
    const { bytesRead } = await file.read(piece, 0, Math.min(PIECE_BYTES, end - at), at)
    require(bytesRead > 0 && isZero(piece.subarray(0, bytesRead)), '演出压缩包包含未登记的内容或缺少文件')
    at += bytesRead
  }
}
