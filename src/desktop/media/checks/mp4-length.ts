import type { RangeReader } from './positioned-reads'

interface Box {
  type: string
  /** Where its content begins and ends. */
  from: number
  to: number
  /** It should be longer than what is there of it. */
  isCut: boolean
}

/** The boxes of a range, one after the other; what runs past the end of the file is cut there. */
async function* boxes(file: RangeReader, { from, to }: Pick<Box, 'from' | 'to'>): AsyncGenerator<Box> {
  for (let at = from; at + 8 <= to; ) {
    const head = await file.read(at, 16)
    if (head.length < 8) return
    const short = head.readUInt32BE(0)
    const isLong = short === 1 && head.length === 16
    const size = short === 0 ? to - at : isLong ? Number(head.readBigUInt64BE(8)) : short
    const body = at + (isLong ? 16 : 8)
    if (size < body - at) return
    const end = at + size
    yield { type: head.toString('latin1', 4, 8), from: body, to: Math.min(to, end), isCut: end > to }
    at += size
  }
}

/** Follows a path of types, each the first of its kind. */
async function boxAt(file: RangeReader, within: Pick<Box, 'from' | 'to'>, ...types: string[]) {
  let found: Pick<Box, 'from' | 'to'> | null = within
  for (const type of types) {
    let next: Box | null = null
    if (found) {
      for await (const box of boxes(file, found)) {
        if (box.type !== type) continue
        next = box
        break
      }
    }
    found = next
  }
  return found
}

/** Units a second and length of a header box, in seconds; null while it is unknown, as in a stream. */
async function readClock(file: RangeReader, box: Pick<Box, 'from' | 'to'> | null) {
  if (!box) return null
  const body = await file.read(box.from, 32)
  if (body.length < 32) return null
  const isLong = body[0] === 1
  const rate = body.readUInt32BE(isLong ? 20 : 12)
  const length = isLong ? Number(body.readBigUInt64BE(24)) : body.readUInt32BE(16)
  return rate > 0 ? { rate, seconds: length / rate } : null
}

/** Seconds that an edit list leaves of its track; 0 when it only shifts the whole. */
async function editedSeconds(
  file: RangeReader,
  list: Pick<Box, 'from' | 'to'>,
  rate: number,
): Promise<number> {
  const body = await file.read(list.from, Math.min(list.to - list.from, 65_536))
  if (body.length < 8) return 0
  const isLong = body[0] === 1
  const entry = isLong ? 20 : 12
  let units = 0
  for (let at = 8; at + entry <= body.length; at += entry) {
    const isPause = isLong ? body.readBigInt64BE(at + 8) < 0n : body.readInt32BE(at + 4) < 0
    if (!isPause) units += isLong ? Number(body.readBigUInt64BE(at)) : body.readUInt32BE(at)
  }
  return units / rate
}

async function isWhole(file: RangeReader): Promise<boolean> {
  for await (const { isCut } of boxes(file, { from: 0, to: file.size })) if (isCut) return false
  // Some downloads take the whole room of the file at their start.
  return !(await file.read(file.size - 16, 16)).every((byte) => byte === 0)
}

interface SoundTrack {
  clock: { rate: number; seconds: number }
  edits: Pick<Box, 'from' | 'to'> | null
}

/** The first sound track, without what an edit list says of it. */
async function soundTrack(file: RangeReader, movie: Pick<Box, 'from' | 'to'>): Promise<SoundTrack | null> {
  for await (const track of boxes(file, movie)) {
    if (track.type !== 'trak') continue
    const handler = await boxAt(file, track, 'mdia', 'hdlr')
    if (!handler || (await file.read(handler.from + 8, 4)).toString('latin1') !== 'soun') continue
    const clock = await readClock(file, await boxAt(file, track, 'mdia', 'mdhd'))
    return clock && { clock, edits: await boxAt(file, track, 'edts', 'elst') }
  }
  return null
}

const isMp4 = async (file: RangeReader) => (await file.read(4, 4)).toString('latin1') === 'ftyp'

/**
 * Seconds of the first sound track that an MP4 file declares when its end is missing. Null for whole ones: screens and
 * live streams are recorded with pauses, which count as time and hold no sound.
 */
export async function mp4Seconds(file: RangeReader): Promise<number | null> {
  if (!(await isMp4(file)) || (await isWhole(file))) return null
  const movie = await boxAt(file, { from: 0, to: file.size }, 'moov')
  const sound = movie && (await soundTrack(file, movie))
  if (!sound) return null
  const clock = await readClock(file, await boxAt(file, movie, 'mvhd'))
  const edited = sound.edits && clock ? await editedSeconds(file, sound.edits, clock.rate) : 0
  return edited > 0 ? Math.min(edited, sound.clock.seconds) : sound.clock.seconds
}

/** The one stretch that an edit list names: from where in the track, and how long, both in seconds. */
async function editedStretch(file: RangeReader, { edits, clock }: SoundTrack, movieRate: number) {
  const list = edits && (await file.read(edits.from, 28))
  const isLong = list?.[0] === 1
  if (!list || list.length < (isLong ? 28 : 20) || list.readUInt32BE(4) !== 1) return null
  const length = isLong ? Number(list.readBigUInt64BE(8)) : list.readUInt32BE(8)
  const start = isLong ? Number(list.readBigInt64BE(16)) : list.readInt32BE(12)
  return start >= 0 && length > 0 ? { start: start / clock.rate, seconds: length / movieRate } : null
}

/** In a text, Apple's encoders count the samples before, behind and of the music. */
const COUNTS = /iTunSMPB[\s\S]{0,24}?(?: [0-9A-F]{8}){3} ([0-9A-F]{16})/

async function toldSeconds(file: RangeReader, movie: Pick<Box, 'from' | 'to'>, rate: number) {
  const meta = await boxAt(file, movie, 'udta', 'meta')
  const list = meta && (await boxAt(file, { ...meta, from: meta.from + 4 }, 'ilst'))
  if (!list) return null
  for await (const { type, from, to } of boxes(file, list)) {
    if (type !== '----') continue
    const [, samples] =
      COUNTS.exec((await file.read(from, Math.min(to - from, 512))).toString('latin1')) ?? []
    if (samples) return Number.parseInt(samples, 16) / rate
  }
  return null
}

/** Seconds of music between what an encoder puts in front of it and behind it. Null where an MP4 file doesn't tell. */
export async function musicSeconds(file: RangeReader): Promise<number | null> {
  const movie = (await isMp4(file)) ? await boxAt(file, { from: 0, to: file.size }, 'moov') : null
  const sound = movie && (await soundTrack(file, movie))
  const clock = movie && (await readClock(file, await boxAt(file, movie, 'mvhd')))
  if (!sound || !clock) return null
  const told = await toldSeconds(file, movie, sound.clock.rate)
  const edited = await editedStretch(file, sound, clock.rate)
  if (!edited) return told
  // An edit list may count in milliseconds, the others count samples.
  const rest = sound.clock.seconds - edited.start
  const isMeant = (seconds: number | null) =>
    seconds !== null && Math.abs(seconds - edited.seconds) <= 1 / clock.rate
  return [told, rest].find(isMeant) ?? Math.min(rest, edited.seconds)
}
