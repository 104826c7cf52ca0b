import type { MpegFacts } from '../store/records'
import { ID3_HEAD_BYTES, id3Length } from './id3-tag'
import { type RangeReader, readingRanges } from './positioned-reads'

const WINDOW_BYTES = 8192
/** Places at which the first frame may begin: right at the start, or after the padding of a tag. */
const STARTS = 4
const STARTS_AFTER_TAG = 4096

const LAYER3_KBPS = {
  mpeg1: [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320],
  mpeg2: [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160],
}
/** Sample rates by the version field of a frame. */
const MPEG_RATES: Readonly<Record<number, readonly number[]>> = {
  3: [44100, 48000, 32000],
  2: [22050, 24000, 16000],
  0: [11025, 12000, 8000],
}

export interface MpegFrame {
  layer: 1 | 2 | 3
  sampleRate: number
  channels: number
  /** Samples that it holds. */
  samples: number
  length: number
  /** What frames of this bit rate have in the mean. */
  meanLength: number
}

/** The frame header at a position; a length of 0 stands for an unknown one. */
export function mpegFrameAt(bytes: Buffer, at: number): MpegFrame | null {
  if (at + 4 > bytes.length) return null
  const header = bytes.readUInt32BE(at)
  if (header >>> 21 !== 0x7ff) return null
  const version = (header >>> 19) & 3
  const layerBits = (header >>> 17) & 3
  const bitrate = (header >>> 12) & 15
  const sampleRate = MPEG_RATES[version]?.[(header >>> 10) & 3]
  if (!sampleRate || layerBits === 0 || bitrate === 15) return null
  const layer = (4 - layerBits) as 1 | 2 | 3
  const isMpeg1 = version === 3
  const kbps = LAYER3_KBPS[isMpeg1 ? 'mpeg1' : 'mpeg2'][bitrate] ?? 0
  const samples = isMpeg1 ? 1152 : 576
  const channels = ((header >>> 6) & 3) === 3 ? 1 : 2
  const meanLength = layer === 3 ? (samples * kbps * 125) / sampleRate : 0
  const padding = (header >>> 9) & 1
  const length = meanLength > 0 ? Math.floor(meanLength) + padding : 0
  return { layer, sampleRate, channels, samples, length, meanLength }
}

/** Whether a file is a plain stream of MPEG audio frames, and whether its bit rate varies. */
export async function mpegAudioInfo(
  path: string,
  size: number,
  signal?: AbortSignal,
): Promise<MpegFacts | null> {
  const first = await firstMpegFrame(path, size, signal)
  return first && { layer: first.layer, vbr: first.vbr }
}

const MPEG_SOUND = [0x69, 0x6b]
const ESDS_IN_BYTES = 4096

/** Whether an MP4 file holds MPEG frames: the copy of a song with an index of its places. */
export async function holdsMpegFrames(path: string, size: number, signal?: AbortSignal): Promise<boolean> {
  const head = await readingRanges(path, size, signal, (file) => file.read(0, ESDS_IN_BYTES))
  let at = head.indexOf('esds') + 8
  if (at < 8) return false
  // Two records lie in each other, each with a length of one to four bytes. The inner one begins with the kind.
  const enter = () => {
    at += 1
    while ((head[at++] ?? 0) & 0x80);
  }
  enter()
  at += 3
  enter()
  return MPEG_SOUND.includes(head[at] ?? 0)
}

interface FirstFrame extends MpegFrame, MpegFacts, Declared {
  /** Where the first frame with sound begins: in front of it, one may only tell of the file. */
  readonly soundAt: number
}

/** The first frame of a plain MPEG audio file; null for other files. */
export const firstMpegFrame = (path: string, size: number, signal?: AbortSignal) =>
  readingRanges(path, size, signal, firstFrameIn)

export async function firstFrameIn(file: RangeReader): Promise<FirstFrame | null> {
  const tag = id3Length(await file.read(0, ID3_HEAD_BYTES))
  if (tag >= file.size) return null
  const window = await file.read(tag, WINDOW_BYTES)
  const starts = Math.min(window.length, tag > 0 ? STARTS_AFTER_TAG : STARTS)
  for (let at = 0; at < starts; at++) {
    const frame = mpegFrameAt(window, at)
    if (!frame) continue
    const next = at + frame.length
    const isFalseSync = frame.length > 0 && next + 4 <= window.length && !mpegFrameAt(window, next)
    if (isFalseSync) continue
    const first = window.subarray(at, at + Math.max(frame.length, 64))
    const [told] = /Xing|VBRI|Info/.exec(first.toString('latin1', 4)) ?? []
    const vbr = frame.layer === 3 && (told === 'Xing' || told === 'VBRI')
    return { ...frame, vbr, soundAt: tag + (told ? next : at), ...declaredBy(first, frame) }
  }
  return null
}

const LONGEST_FRAME = 1441

/** Whether the file ends with a whole frame, or with a tag behind one. */
async function endsWithFrame(file: RangeReader): Promise<boolean> {
  const tail = await file.read(Math.max(0, file.size - WINDOW_BYTES), WINDOW_BYTES)
  for (let start = 0; start < LONGEST_FRAME; start++) {
    let at = start
    for (let frame = mpegFrameAt(tail, at); frame?.length; frame = mpegFrameAt(tail, at)) at += frame.length
    const isEnd = at === tail.length || /^(TAG|APETAGEX)/.test(tail.toString('latin1', at, at + 8))
    if (at > start && isEnd) return true
  }
  return false
}

/**
 * Whether somebody has kept only some of the frames. The first one still tells of the whole song then; a download that
 * broke off hardly ever ends with a whole frame.
 */
export async function isPartOfSong(file: RangeReader, first: FirstFrame): Promise<boolean> {
  return file.size - first.soundAt + first.length < first.bytes && (await endsWithFrame(file))
}

interface Declared {
  readonly seconds: number | null
  /** From the first frame to the end of the music; 0 when it isn't told. */
  readonly bytes: number
  /** Samples of encoder and decoder in front of the music, which a decode of the file leaves out. */
  readonly leftOut: number
}

const HAS_FRAME_COUNT = 1
const HAS_BYTES = 2
/** Sizes of the fields that the flags announce, from the lowest bit on. */
const FIELD_BYTES = [4, 4, 100, 4]
/** In the encoder's own record, behind those fields. */
const DELAY_AT = 21
const DECODER_DELAY = 529

/** An encoder that knows the whole song counts its frames in the first one, and tells its own delay. */
function declaredBy(first: Buffer, { layer, sampleRate, samples }: MpegFrame): Declared {
  const at = Math.max(first.indexOf('Xing'), first.indexOf('Info'))
  if (layer !== 3 || at < 0 || at + 16 > first.length) return { seconds: null, bytes: 0, leftOut: 0 }
  const flags = first.readUInt32BE(at + 4)
  const counts = (flags & HAS_FRAME_COUNT) !== 0
  const encoder = FIELD_BYTES.reduce((end, size, bit) => end + (flags & (1 << bit) ? size : 0), at + 8)
  const knowsDelay = /^La(?:me|v)/i.test(first.toString('latin1', encoder, encoder + 4))
  return {
    seconds: counts ? (first.readUInt32BE(at + 8) * samples) / sampleRate : null,
    bytes: flags & HAS_BYTES ? first.readUInt32BE(counts ? at + 12 : at + 8) : 0,
    leftOut:
      knowsDelay && encoder + DELAY_AT + 2 <= first.length
        ? (first.readUInt16BE(encoder + DELAY_AT) >>> 4) + DECODER_DELAY
        : 0,
  }
}
