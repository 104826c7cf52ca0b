import type { SongEntries } from '#shared/media/song-entries'
import { mpegFrameAt } from '../../media/checks/mpeg-frames'
import type { RangeReader } from '../../media/checks/positioned-reads'
import { cutFrames, type Piece, type Pieces } from './pieces'

const HEAD_BYTES = 4096
/** One head lies in so many seconds: a disk reads all between them as fast. */
const BLOCK_BYTES = 1024 * 1024

/** Where a frame lies, and in which stretch. */
interface Place {
  readonly at: number
  readonly length: number
  readonly stretch: number
}

const isBox = (bytes: Buffer, at: number, type: string) => bytes.toString('latin1', at + 4, at + 8) === type

/** What the flags of a fragment's tables announce, four bytes each. */
const SIZE = 0x200
const EACH_FRAME = [0x100, SIZE, 0x400, 0x800]
const BEFORE_THEM = [0x1, 0x4]
const DEFAULT_SIZE = 0x10
const BEFORE_DEFAULT_SIZE = [0x1, 0x1, 0x2, 0x8]

const bytesOf = (flags: number, fields: readonly number[]) =>
  4 * fields.filter((field) => (flags & field) !== 0).length

/** The lengths of a fragment's frames. */
function frameLengths(head: Buffer): number[] {
  const table = head.indexOf('trun') + 4
  const defaults = head.indexOf('tfhd') + 4
  const flags = head.readUInt32BE(table)
  const usual = head.readUInt32BE(defaults)
  const same =
    (usual & DEFAULT_SIZE) !== 0 ? head.readUInt32BE(defaults + 8 + bytesOf(usual, BEFORE_DEFAULT_SIZE)) : 0
  const begin = table + 8 + bytesOf(flags, BEFORE_THEM)
  const step = bytesOf(flags, EACH_FRAME)
  const within = bytesOf(flags, [0x100])
  const lengthOf = (frame: number) =>
    (flags & SIZE) !== 0 ? head.readUInt32BE(begin + frame * step + within) : same
  return Array.from({ length: head.readUInt32BE(table + 4) }, (_, frame) => lengthOf(frame))
}

/** Answers small reads that follow each other out of large ones. */
function inBlocks(file: RangeReader): RangeReader['read'] {
  let from = 0
  let block: Buffer = Buffer.alloc(0)
  return async (at, length) => {
    const isThere = at >= from && Math.min(at + length, file.size) <= from + block.length
    if (!isThere) [from, block] = [at, await file.read(at, Math.max(length, BLOCK_BYTES))]
    return block.subarray(at - from, at - from + length)
  }
}

/**
 * The copy of a song whose bit rate varies, as the player makes it. The browser would read an hour of it to its end
 * before the first sound, to find all pieces.
 */
export async function piecesOfCopy(file: RangeReader, entries: SongEntries): Promise<Pieces | null> {
  const start = await file.read(0, HEAD_BYTES)
  if (start.length < 16 || !isBox(start, 0, 'ftyp')) return null
  const movie = start.readUInt32BE(0)
  if (movie + 8 > start.length || !isBox(start, movie, 'moov')) return null
  const headEnd = movie + start.readUInt32BE(movie)
  const head = start.subarray(0, headEnd)
  if (headEnd > start.length || !head.includes('mvex') || head.lastIndexOf('trak') !== head.indexOf('trak')) {
    return null
  }

  const places: Place[] = []
  const read = inBlocks(file)
  for (let at = headEnd, stretch = 0; at + 16 < file.size; stretch++) {
    const start = await read(at, 8)
    if (!isBox(start, 0, 'moof')) break
    const sound = start.readUInt32BE(0)
    const bytes = await read(at, sound + 8)
    if (bytes.length < sound + 8 || !isBox(bytes, sound, 'mdat')) return null
    let place = at + sound + 8
    for (const length of frameLengths(bytes.subarray(0, sound))) {
      places.push({ at: place, length, stretch })
      place += length
    }
    at += sound + bytes.readUInt32BE(sound)
  }

  const [first] = places
  const format = first && mpegFrameAt(await file.read(first.at, 4), 0)
  const clock = head.readUInt32BE(head.indexOf('mdhd') + 16)
  if (!format || format.length !== first.length || clock !== format.sampleRate) return null
  const cuts = cutFrames(format, places.length, entries)
  const pieces = cuts.map((cut, piece): Piece => {
    const next = cuts[piece + 1] ?? places.length
    const begin = places[cut]!
    const last = places[next - 1]!
    const stretches = last.stretch - begin.stretch + 1
    return { first: cut, frames: next - cut, from: begin.at, to: last.at + last.length, at: 0, stretches }
  })
  return { format, head, pieces }
}
