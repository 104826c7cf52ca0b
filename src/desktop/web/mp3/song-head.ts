import type { MpegFrame } from '../../media/checks/mpeg-frames'
import { box, fullBox, halfWords, words } from './boxes'

const UNIT = words(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000)
const UNKNOWN_LANGUAGE = 0x55c4
const MPEG_1_SOUND = 0x6b
const MPEG_2_SOUND = 0x69

/** What an MP4 file with MPEG frames tells before its sound: one track, in pieces. */
export function songHead({ sampleRate, samples, channels }: MpegFrame, frames: number): Buffer {
  const length = frames * samples
  const codec = samples === 1152 ? MPEG_1_SOUND : MPEG_2_SOUND
  const decoder = Buffer.from([3, 25, 0, 0, 0, 4, 17, codec, 0x15, 0, 0, 0, ...Buffer.alloc(8), 6, 1, 2])
  const entry = box(
    'mp4a',
    Buffer.alloc(6),
    halfWords(1, 0, 0, 0, 0, channels, 16, 0, 0),
    words(sampleRate * 0x10000),
    fullBox('esds', 0, decoder),
  )
  // The pieces tell where their frames lie.
  const tables = box(
    'stbl',
    fullBox('stsd', 0, words(1), entry),
    fullBox('stts', 0, words(0)),
    fullBox('stsc', 0, words(0)),
    fullBox('stsz', 0, words(0, 0)),
    fullBox('stco', 0, words(0)),
  )
  const media = box(
    'mdia',
    fullBox('mdhd', 0, words(0, 0, sampleRate, length), halfWords(UNKNOWN_LANGUAGE, 0)),
    fullBox('hdlr', 0, words(0), Buffer.from('soun'), words(0, 0, 0), Buffer.alloc(1)),
    box(
      'minf',
      fullBox('smhd', 0, words(0)),
      box('dinf', fullBox('dref', 0, words(1), fullBox('url ', 1))),
      tables,
    ),
  )
  return Buffer.concat([
    box('ftyp', Buffer.from('iso5'), words(512), Buffer.from('iso5iso6mp41')),
    box(
      'moov',
      fullBox(
        'mvhd',
        0,
        words(0, 0, sampleRate, length, 0x10000, 0x1000000, 0, 0),
        UNIT,
        Buffer.alloc(24),
        words(2),
      ),
      box(
        'trak',
        fullBox('tkhd', 7, words(0, 0, 1, 0, length, 0, 0), halfWords(0, 0, 0x100, 0), UNIT, words(0, 0)),
        media,
      ),
      box('mvex', fullBox('trex', 0, words(1, 1, samples, 0, 0))),
    ),
  ])
}
