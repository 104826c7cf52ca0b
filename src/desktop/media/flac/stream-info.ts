import { isDeepStrictEqual } from 'node:util'
import { requireValid } from './broken-flac'
import { type OpenFile, readAt } from './file-ranges'

/** What the first block of a FLAC declares. */
export interface FlacFacts {
  kind: 'flac'
  /** Where in its file the FLAC begins: some programs put a tag of another kind in front. */
  startsAt: number
  /** 0 when the encoder did not know it. */
  frames: number
  sampleRate: number
  channels: number
  bitsPerSample: number
  md5: string
}

export const FLAC_HEAD_BYTES = 42

/** Null when these are not the first bytes of a FLAC. */
export function readFlacFacts(head: Buffer, startsAt: number): FlacFacts | null {
  if (head.length < FLAC_HEAD_BYTES || head.toString('latin1', 0, 4) !== 'fLaC') return null
  if ((head.readUInt8(4) & 0x7f) !== 0 || head.readUIntBE(5, 3) !== 34) return null
  const packed = head.readUInt32BE(18)
  return {
    kind: 'flac',
    startsAt,
    sampleRate: packed >>> 12,
    channels: ((packed >>> 9) & 7) + 1,
    bitsPerSample: ((packed >>> 4) & 31) + 1,
    frames: (packed & 15) * 2 ** 32 + head.readUInt32BE(22),
    md5: head.toString('hex', 26, 42),
  }
}

/** Without a checksum its field is zero. */
export const hasMd5 = ({ md5 }: FlacFacts): boolean => /^[0-9a-f]{32}$/.test(md5) && !/^0+$/.test(md5)

export interface StreamLayout {
  minBlock: number
  maxBlock: number
  /** In bytes; 0 when the encoder did not say. */
  minFrame: number
  maxFrame: number
  /** Where in the file the first frame begins. */
  framesAt: number
  seekTable?: { at: number; length: number }
}

const MAX_BLOCKS = 8192
const SEEK_TABLE = 3
const LAST_KNOWN_BLOCK = 6
const SEEK_POINT_BYTES = 18

/** Reads all that stands in front of the sound, and holds it against what was declared before. */
export function readLayout(file: OpenFile, declared: FlacFacts): StreamLayout {
  const { startsAt } = declared
  const head = Buffer.alloc(FLAC_HEAD_BYTES)
  readAt(file, startsAt, head)
  requireValid(isDeepStrictEqual(readFlacFacts(head, startsAt), declared))
  const layout: StreamLayout = {
    minBlock: head.readUInt16BE(8),
    maxBlock: head.readUInt16BE(10),
    minFrame: head.readUIntBE(12, 3),
    maxFrame: head.readUIntBE(15, 3),
    framesAt: startsAt + FLAC_HEAD_BYTES,
  }
  const { minBlock, maxBlock, minFrame, maxFrame } = layout
  requireValid(minBlock >= 16 && maxBlock >= minBlock)
  requireValid(maxFrame === 0 || minFrame <= maxFrame)

  const block = Buffer.alloc(4)
  let isLast = head.readUInt8(4) >= 0x80
  for (let blocks = 0; !isLast; blocks++) {
    requireValid(blocks < MAX_BLOCKS)
    readAt(file, layout.framesAt, block)
    const type = block.readUInt8(0) & 0x7f
    const length = block.readUIntBE(1, 3)
    const at = layout.framesAt + block.length
    requireValid(type >= 1 && type <= LAST_KNOWN_BLOCK)
    if (type === SEEK_TABLE) {
      requireValid(!layout.seekTable && length % SEEK_POINT_BYTES === 0)
      layout.seekTable = { at, length }
    }
    isLast = block.readUInt8(0) >= 0x80
    layout.framesAt = at + length
  }
  requireValid(layout.framesAt < file.size)
  return layout
}

export interface SeekPoint {
  /** The samples in front of the frame. */
  sample: number
  /** In bytes from the first frame. */
  offset: number
  blockSize: number
}

const POINTS_AT_ONCE = 128
const PLACEHOLDER = 2n ** 64n - 1n

/** The points of the seek table, which have to rise; placeholders may only follow them. */
export function* seekPoints(file: OpenFile, { seekTable }: StreamLayout): Generator<SeekPoint, undefined> {
  if (!seekTable) return
  const part = Buffer.alloc(POINTS_AT_ONCE * SEEK_POINT_BYTES)
  let last = -1
  let isOver = false
  for (let done = 0; done < seekTable.length; done += part.length) {
    const points = part.subarray(0, Math.min(part.length, seekTable.length - done))
    readAt(file, seekTable.at + done, points)
    for (let at = 0; at < points.length; at += SEEK_POINT_BYTES) {
      const sample = points.readBigUInt64BE(at)
      if (sample === PLACEHOLDER) {
        isOver = true
        continue
      }
      const point = {
        sample: Number(sample),
        offset: Number(points.readBigUInt64BE(at + 8)),
        blockSize: points.readUInt16BE(at + 16),
      }
      requireValid(!isOver && point.sample > last)
      requireValid(Number.isSafeInteger(point.sample) && Number.isSafeInteger(point.offset))
      last = point.sample
      yield point
    }
  }
}
