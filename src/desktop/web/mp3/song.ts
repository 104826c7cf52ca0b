import type { SongEntries } from '#shared/media/song-entries'
import { firstFrameIn, type MpegFrame, mpegFrameAt } from '../../media/checks/mpeg-frames'
import type { RangeReader } from '../../media/checks/positioned-reads'
import { cutFrames, type Pieces } from './pieces'
import { songHead } from './song-head'

/** Encoders differ in where they pad, editors in where they cut. */
const SLACK_BYTES = 64
const LONGEST_FRAME = 1441
/** Places that are looked at, spread over the song. */
const LOOKS = 12
/** Room for what players write behind the last frame. */
const TAIL_BYTES = 64 * 1024
const TAGS = /^(TAG|APETAGEX|LYRICSBEGIN)/

const alike = (one: MpegFrame | null, other: MpegFrame) =>
  one?.meanLength === other.meanLength && one.sampleRate === other.sampleRate

/** A frame begins here, and another one behind it; among others that are alike. */
export function isFrame(bytes: Buffer, at: number, like?: MpegFrame): boolean {
  const frame = at < 0 ? null : mpegFrameAt(bytes, at)
  if (!frame?.length || (like && !alike(frame, like))) return false
  const next = at + frame.length
  return next + 4 > bytes.length || mpegFrameAt(bytes, next) !== null
}

/** Where the frame begins that lies next to a place; -1 without one. */
export function frameNear(bytes: Buffer, at: number, like?: MpegFrame): number {
  for (let off = 0; off <= SLACK_BYTES; off++) {
    for (const place of [at + off, at - off]) if (isFrame(bytes, place, like)) return place
  }
  return -1
}

/** Where the last frame ends; null when something else follows than a short tag. */
async function endOfSound(file: RangeReader, first: MpegFrame, soundAt: number): Promise<number | null> {
  const from = Math.max(soundAt, file.size - TAIL_BYTES)
  const tail = await file.read(from, TAIL_BYTES)
  let at = 0
  while (at < LONGEST_FRAME && !isFrame(tail, at, first)) at++
  for (;;) {
    const frame = mpegFrameAt(tail, at)
    if (!frame || !alike(frame, first) || at + frame.length > tail.length) break
    at += frame.length
  }
  const isOver = tail.length - at < LONGEST_FRAME || TAGS.test(tail.toString('latin1', at, at + 11))
  return isOver ? from + at : null
}

/**
 * A song whose frames have one bit rate: where each of them lies is known without reading them, so that an hour is
 * ready as fast as a minute. None for all other files.
 */
export async function piecesOfSong(file: RangeReader, entries: SongEntries): Promise<Pieces | null> {
  const first = await firstFrameIn(file)
  if (!first?.meanLength || first.vbr) return null
  const { soundAt, meanLength } = first
  const end = await endOfSound(file, first, soundAt)
  if (end === null) return null
  const frames = Math.round((end - soundAt) / meanLength)
  const placeOf = (frame: number) => Math.round(soundAt + frame * meanLength)

  const looks = Array.from({ length: LOOKS }, (_, look) => Math.floor((frames * look) / LOOKS))
  const regular = await Promise.all(
    looks.map(async (frame) => {
      const begin = Math.max(soundAt, placeOf(frame) - SLACK_BYTES)
      const bytes = await file.read(begin, 2 * (SLACK_BYTES + LONGEST_FRAME))
      return frameNear(bytes, placeOf(frame) - begin, first) >= 0
    }),
  )
  if (regular.includes(false)) return null

  const cuts = cutFrames(first, frames, entries)
  const pieces = cuts.map((cut, piece) => {
    const next = cuts[piece + 1] ?? frames
    const begin = Math.max(soundAt, placeOf(cut) - SLACK_BYTES)
    const to = Math.min(file.size, placeOf(next) + SLACK_BYTES)
    return { first: cut, frames: next - cut, from: begin, to, at: placeOf(cut) - begin, stretches: 1 }
  })
  return { format: first, head: songHead(first, frames), pieces }
}
