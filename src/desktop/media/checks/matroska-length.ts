import type { RangeReader } from './positioned-reads'

const HEADER = 0x1a45dfa3
const SEGMENT = 0x18538067
const CLUSTER = 0x1f43b675
const INFO = 0x1549a966
const TIME_SCALE = 0x2ad7b1
const DURATION = 0x4489
const DEFAULT_SCALE = 1_000_000
const NANOSECONDS = 1e9
/** Of an identifier and a size together. */
const HEAD_BYTES = 12

interface Element {
  id: number
  /** Where its content begins; its bytes are not known of a stream. */
  from: number
  size: number | null
}

/** A number whose first bits tell its length; an identifier keeps them. */
function variable(bytes: Buffer, at: number, keepsMark: boolean): { value: number; length: number } | null {
  const length = Math.clz32(bytes[at] ?? 0) - 23
  if (length > 8 || at + length > bytes.length) return null
  let value = keepsMark ? bytes[at]! : bytes[at]! & (0xff >> length)
  for (let next = 1; next < length; next++) value = value * 256 + bytes[at + next]!
  return { value, length }
}

async function elementAt(file: RangeReader, at: number): Promise<Element | null> {
  const head = await file.read(at, HEAD_BYTES)
  const id = variable(head, 0, true)
  const size = id && variable(head, id.length, false)
  if (!size) return null
  const isUnknown = size.value >= 2 ** (7 * size.length) - 1
  return { id: id.value, from: at + id.length + size.length, size: isUnknown ? null : size.value }
}

/** The elements from here on, up to the music. */
async function* elements(file: RangeReader, from: number, to: number): AsyncGenerator<Element> {
  for (let at = from; at < to; ) {
    const element = await elementAt(file, at)
    if (!element || element.size === null || element.id === CLUSTER) return
    yield element
    at = element.from + element.size
  }
}

/**
 * Seconds that a Matroska or WebM file declares when its end is missing, whatever its name says. Null for whole ones:
 * their picture may go on when the sound is over.
 */
export async function matroskaSeconds(file: RangeReader): Promise<number | null> {
  const header = await elementAt(file, 0)
  if (header?.id !== HEADER) return null
  const segment = await elementAt(file, header.from + (header.size ?? 0))
  if (segment?.id !== SEGMENT || segment.size === null) return null
  const end = segment.from + segment.size
  // Some downloads take the whole room of the file at their start.
  const isEmpty = (await file.read(file.size - 16, 16)).every((byte) => byte === 0)
  if (end <= file.size && !isEmpty) return null
  for await (const info of elements(file, segment.from, end)) {
    if (info.id !== INFO) continue
    let scale = DEFAULT_SCALE
    let length: number | null = null
    for await (const { id, from, size } of elements(file, info.from, info.from + info.size!)) {
      const bytes = await file.read(from, size!)
      if (id === TIME_SCALE && bytes.length > 0) scale = bytes.readUIntBE(0, bytes.length)
      if (id === DURATION) length = bytes.length === 4 ? bytes.readFloatBE() : bytes.readDoubleBE()
    }
    return length === null ? null : (length * scale) / NANOSECONDS
  }
  return null
}
