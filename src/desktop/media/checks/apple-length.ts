import type { RangeReader } from './positioned-reads'

interface Chunk {
  type: string
  from: number
  size: number
}

/** How AIFF and CAF write the size of a chunk, after the four letters of its type. */
interface Sizes {
  bytes: 4 | 8
  /** Each chunk begins at an even place. */
  even: boolean
}

const AIFF: Sizes = { bytes: 4, even: true }
const CAF: Sizes = { bytes: 8, even: false }

async function* chunks(file: RangeReader, from: number, { bytes, even }: Sizes): AsyncGenerator<Chunk> {
  for (let at = from; at < file.size; ) {
    const head = await file.read(at, 4 + bytes)
    if (head.length < 4 + bytes) return
    const size = bytes === 4 ? head.readUInt32BE(4) : Number(head.readBigInt64BE(4))
    const chunk = { type: head.toString('latin1', 0, 4), from: at + head.length, size }
    yield chunk
    // The last chunk of a recorder that was interrupted has no size.
    if (size < 0) return
    at = chunk.from + size + (even ? size % 2 : 0)
  }
}

/** Seconds that an AIFF or CAF file declares. Null for other files, and where it is not known. */
export async function appleSeconds(file: RangeReader): Promise<number | null> {
  const head = (await file.read(0, 12)).toString('latin1')
  if (/^FORM....AIF/s.test(head)) return aiffSeconds(file)
  return head.startsWith('caff') ? cafSeconds(file) : null
}

async function aiffSeconds(file: RangeReader): Promise<number | null> {
  for await (const { type, from } of chunks(file, 12, AIFF)) {
    if (type !== 'COMM') continue
    const body = await file.read(from, 18)
    // The rate has 80 bits: an exponent, and 64 bits that hold the whole number.
    const exponent = body.readUInt16BE(8) - 16_383 - 63
    return body.readUInt32BE(2) / (Number(body.readBigUInt64BE(10)) * 2 ** exponent)
  }
  return null
}

/** Only of packets that are all alike; the decoder itself refuses the others without their table. */
async function cafSeconds(file: RangeReader): Promise<number | null> {
  let secondsOfByte = 0
  for await (const { type, from, size } of chunks(file, 8, CAF)) {
    if (type === 'desc') {
      const body = await file.read(from, 24)
      secondsOfByte = body.readUInt32BE(20) / body.readUInt32BE(16) / body.readDoubleBE(0)
    }
    if (type === 'data') return size > 0 && Number.isFinite(secondsOfByte) ? size * secondsOfByte : null
  }
  return null
}
