import type { RangeReader } from './positioned-reads'

const HEADER = '3026b2758e66cf11a6d900aa0062ce6c'
const FILE_PROPERTIES = 'a1dcab8c47a9cf118ee400c00c205365'
const HEADER_BYTES = 30
const OBJECT_BYTES = 24
const PROPERTIES_BYTES = 104
/** Between the header and the first packet. */
const DATA_HEAD_BYTES = 50
const UNITS_A_SECOND = 10_000_000
const LIVE = 1

/**
 * Seconds that a WMA file declares when it has fewer packets than it should. Null for all others: editors leave
 * lengths behind that were never true.
 */
export async function asfSeconds(file: RangeReader): Promise<number | null> {
  const head = await file.read(0, HEADER_BYTES)
  if (head.toString('hex', 0, 16) !== HEADER) return null
  const end = Number(head.readBigUInt64LE(16))
  for (let at = HEADER_BYTES; at < end; ) {
    const object = await file.read(at, PROPERTIES_BYTES)
    if (object.length < PROPERTIES_BYTES) return null
    if (object.toString('hex', 0, 16) === FILE_PROPERTIES) {
      const packets = Number(object.readBigUInt64LE(56)) * object.readUInt32LE(92)
      const isWhole = end + DATA_HEAD_BYTES + packets <= file.size
      if (isWhole || object.readUInt32LE(88) & LIVE) return null
      return Number(object.readBigUInt64LE(64)) / UNITS_A_SECOND - Number(object.readBigUInt64LE(80)) / 1000
    }
    at += Math.max(OBJECT_BYTES, Number(object.readBigUInt64LE(16)))
  }
  return null
}
