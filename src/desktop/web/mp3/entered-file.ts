import { mpegFrameAt } from '../../media/checks/mpeg-frames'
import { type RangeReader, readingRanges } from '../../media/checks/positioned-reads'
import type { MadeFile } from '../made-file'
import { box, fullBox, halfWords, words } from './boxes'
import type { Piece, Pieces } from './pieces'
import { frameNear, isFrame } from './song'

/** Of a frame: the first one may be begun with, the others need those before them. */
const ENTRY = 0x02000000
const DEPENDS = 0x01010000
/** A piece that begins with an entry. */
const BEGINS_WITH_ENTRY = 0x90000000

/** Frames that lie one behind the other, from a place of the piece's bytes on. */
interface Stretch {
  readonly at: number
  readonly lengths: number[]
}

/** Bytes before the sound, beside those for each stretch and each frame. */
const PIECE_HEAD = 88
const STRETCH_HEAD = 20

const soundAt = ({ frames, stretches }: Piece) => PIECE_HEAD + stretches * STRETCH_HEAD + 4 * frames
const sizeOf = (piece: Piece) => soundAt(piece) + piece.to - piece.from

/** Finds the frames of a piece by their own headers. */
function stretchesOf(bytes: Buffer, piece: Piece, meanLength: number): Stretch[] {
  let at = Math.max(0, frameNear(bytes, piece.at))
  const stretches: Stretch[] = [{ at, lengths: [] }]
  const take = (...lengths: readonly number[]) => {
    stretches.at(-1)?.lengths.push(...lengths)
    at += lengths.reduce((sum, length) => sum + length, 0)
  }
  for (let left = piece.frames; left > 0; ) {
    const frame = mpegFrameAt(bytes, at)
    if (frame?.length) {
      take(frame.length)
      left -= 1
    } else if (bytes.toString('latin1', at + 4, at + 8) === 'moof') {
      at += bytes.readUInt32BE(at) + 8
      stretches.push({ at, lengths: [] })
    } else {
      // Damaged: what is lost keeps its time, and the song goes on behind it.
      let next = Math.min(at + 1, bytes.length)
      while (next < bytes.length && !isFrame(bytes, next)) next++
      const lost = Math.min(left, Math.max(1, Math.round((next - at) / meanLength)))
      take(...Array.from({ length: lost }, (_, k) => Math.floor((next - at + k) / lost)))
      left -= lost
    }
  }
  return stretches
}

function headOf(piece: Piece, number: number, samples: number, stretches: readonly Stretch[]): Buffer {
  const tables = stretches.map(({ at, lengths }, stretch) => {
    const begin = words(lengths.length, soundAt(piece) + at)
    return stretch === 0
      ? fullBox('trun', 0x205, begin, words(ENTRY, ...lengths))
      : fullBox('trun', 0x201, begin, words(...lengths))
  })
  return box(
    'moof',
    fullBox('mfhd', 0, words(number)),
    box(
      'traf',
      fullBox('tfhd', 0x20028, words(1, samples, DEPENDS)),
      fullBox('tfdt', 0x1000000, words(0, piece.first * samples)),
      ...tables,
    ),
  )
}

/** The same bytes as an MP4 file, whose table names the places at which a decoder may begin. */
export function enteredFile(path: string, fileSize: number, { format, head, pieces }: Pieces): MadeFile {
  const { sampleRate, samples, meanLength } = format
  const table = pieces.flatMap((piece) => [sizeOf(piece), piece.frames * samples, BEGINS_WITH_ENTRY])
  const begin = Buffer.concat([
    head,
    fullBox('sidx', 0, words(1, sampleRate, 0, 0), halfWords(0, pieces.length), words(...table)),
  ])
  let size = begin.length
  const places = pieces.map((piece) => {
    size += sizeOf(piece)
    return size - sizeOf(piece)
  })

  async function make(file: RangeReader, index: number): Promise<Buffer> {
    const piece = pieces[index]!
    const bytes = await file.read(piece.from, piece.to - piece.from)
    if (bytes.length < piece.to - piece.from) throw new Error(`${path} has become shorter`)
    const pieceHead = headOf(piece, index + 1, samples, stretchesOf(bytes, piece, meanLength))
    const made = Buffer.concat([pieceHead, words(8 + bytes.length), Buffer.from('mdat'), bytes])
    if (made.length !== sizeOf(piece)) throw new Error(`${path} has changed`)
    return made
  }

  return {
    size,
    type: 'audio/mp4',
    read: ({ start, end }) =>
      readingRanges(path, fileSize, undefined, async (file) => {
        const touches = (at: number, length: number) => at <= end && at + length > start
        const parts: Buffer[] = touches(0, begin.length) ? [begin.subarray(start, end + 1)] : []
        for (const [index, at] of places.entries()) {
          if (!touches(at, sizeOf(pieces[index]!))) continue
          const bytes = await make(file, index)
          parts.push(bytes.subarray(Math.max(0, start - at), end + 1 - at))
        }
        return Buffer.concat(parts)
      }),
  }
}
