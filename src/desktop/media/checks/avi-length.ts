import type { RangeReader } from './positioned-reads'

const HEAD_BYTES = 52

/** Seconds that an AVI film declares when its end is missing; null for all others. */
export async function aviSeconds(file: RangeReader): Promise<number | null> {
  const head = await file.read(0, HEAD_BYTES)
  const text = (at: number) => head.toString('latin1', at, at + 4)
  if (head.length < HEAD_BYTES || text(0) !== 'RIFF' || text(8) !== 'AVI ' || text(24) !== 'avih') return null
  if (8 + head.readUInt32LE(4) <= file.size) return null
  const [frameMicroseconds, frames] = [head.readUInt32LE(32), head.readUInt32LE(48)]
  return (frameMicroseconds * frames) / 1e6
}
