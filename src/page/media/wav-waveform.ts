import { WAVEFORM_OVERVIEW_VALUES } from '#shared/media/waveform-detail'
import type { PageEnv } from '../env'
import { inspectionError } from './audio-errors'
import { BLOCK_BYTES, ByteStream } from './byte-stream'
import { normalizePeaks } from './peaks'

const MAX_HEADER_BYTES = 16 * 1024 * 1024
const MAX_CHUNKS = 1024
const MAX_BINS = 2048
/** Frames that are read of each bin. */
const FRAMES_PER_BIN = 128
/** After about a megabyte, others get their turn. */
const BLOCKS_AT_A_TIME = 16
/** In a chunk's size: the real one stands in the "ds64" chunk. */
const SIZE_ELSEWHERE = 0xffffffff
const PCM = 1
const FLOAT = 3
const EXTENSIBLE = 0xfffe
const EXTENSIBLE_GUID_REST = '00001000800000aa00389b71'

export interface WavPcmFormat {
  readonly channels: number
  /** All channels of one moment. */
  readonly frameBytes: number
  readonly sampleBytes: number
  readonly float: boolean
}

const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const fourCC = (bytes: Uint8Array, offset = 0) => String.fromCharCode(...bytes.subarray(offset, offset + 4))

/** None: not a kind of PCM that is read here. */
function pcmFormat(bytes: Uint8Array, littleEndian: boolean): WavPcmFormat | null {
  if (bytes.length < 16) return null
  const fields = view(bytes)
  let tag = fields.getUint16(0, littleEndian)
  const channels = fields.getUint16(2, littleEndian)
  const sampleRate = fields.getUint32(4, littleEndian)
  const frameBytes = fields.getUint16(12, littleEndian)
  const bits = fields.getUint16(14, littleEndian)
  if (tag === EXTENSIBLE) {
    if (bytes.length < 40 || fields.getUint16(16, littleEndian) < 22) return null
    if (fields.getUint16(18, littleEndian) > bits) return null
    const rest = Array.from(bytes.subarray(28, 40), (byte) => byte.toString(16).padStart(2, '0')).join('')
    if (rest !== EXTENSIBLE_GUID_REST) return null
    tag = fields.getUint32(24, littleEndian)
  }
  const widths = { [PCM]: [8, 16, 24, 32], [FLOAT]: [32, 64] }[tag]
  if (!widths?.includes(bits) || sampleRate === 0) return null
  if (channels < 1 || channels > 32 || frameBytes !== (channels * bits) / 8) return null
  return { channels, frameBytes, sampleBytes: bits / 8, float: tag === FLOAT }
}

/** How far a sample lies from silence: 0 to 1, in floating point also beyond. */
export function sample(
  data: DataView,
  offset: number,
  { sampleBytes, float }: WavPcmFormat,
  littleEndian: boolean,
): number {
  if (float) {
    const value =
      sampleBytes === 4 ? data.getFloat32(offset, littleEndian) : data.getFloat64(offset, littleEndian)
    return Number.isFinite(value) ? Math.abs(value) : 0
  }
  switch (sampleBytes) {
    case 1:
      return Math.abs(data.getUint8(offset) - 128) / 128
    case 2:
      return Math.abs(data.getInt16(offset, littleEndian)) / 32768
    case 3: {
      const high = data.getInt8(littleEndian ? offset + 2 : offset)
      const low = data.getUint16(littleEndian ? offset : offset + 1, littleEndian)
      return Math.abs(high * 65536 + low) / 8388608
    }
    default:
      return Math.abs(data.getInt32(offset, littleEndian)) / 2147483648
  }
}

/**
 * Draws an uncompressed WAV file while it streams by. None: some other kind of file, for which there are
 * other ways. An empty list: a file without sound. A damaged file fails.
 */
export async function readWavWaveform(
  response: Pick<Response, 'body' | 'headers'>,
  env: Pick<PageEnv, 'timer'>,
  bins = WAVEFORM_OVERVIEW_VALUES,
): Promise<number[] | null> {
  if (!response.body) return null
  const stream = new ByteStream(response.body, Number(response.headers.get('content-length')))
  try {
    const sound = await findSound(stream)
    if (!sound) return null
    const count = Math.min(MAX_BINS, Math.max(1, Math.floor(bins) || WAVEFORM_OVERVIEW_VALUES))
    return sound.frames === 0 ? [] : await peaks(stream, sound, count, env)
  } finally {
    await stream.end()
  }
}

interface Sound {
  readonly format: WavPcmFormat
  readonly frames: number
  readonly littleEndian: boolean
}

/** Walks the chunks up to the first sample. */
async function findSound(stream: ByteStream): Promise<Sound | null> {
  const start = await stream.take(12)
  const container = fourCC(start)
  if (!['RIFF', 'RIFX', 'RF64'].includes(container) || fourCC(start, 8) !== 'WAVE') return null
  const littleEndian = container !== 'RIFX'
  let format: WavPcmFormat | null = null
  let longSize: number | null = null

  for (let chunks = 0; chunks < MAX_CHUNKS && stream.position < MAX_HEADER_BYTES; chunks += 1) {
    const head = await stream.take(8)
    const name = fourCC(head)
    const size = view(head).getUint32(4, littleEndian)
    if (name === 'data') {
      const bytes = size === SIZE_ELSEWHERE ? longSize : size
      if (!format || bytes === null) return null
      if (bytes > stream.left || bytes % format.frameBytes !== 0) {
        throw inspectionError('WAV 音频数据不完整', 'invalid_audio')
      }
      return { format, frames: bytes / format.frameBytes, littleEndian }
    }

    const end = stream.position + size + (size % 2)
    if (end > MAX_HEADER_BYTES) return null
    if (name === 'fmt ') {
      format = pcmFormat(await stream.take(Math.min(size, 40)), littleEndian)
      if (!format) return null
    }
    if (name === 'ds64' && container === 'RF64') {
      if (size < 28) return null
      const sizes = view(await stream.take(28))
      longSize = sizes.getUint32(8, true) + sizes.getUint32(12, true) * 2 ** 32
      if (!Number.isSafeInteger(longSize)) return null
    }
    await stream.skip(end - stream.position)
  }
  return null
}

/** The loudest of a few frames in each bin; a bin's frames are the same ones wherever a block ends. */
async function peaks(
  stream: ByteStream,
  { format, frames, littleEndian }: Sound,
  count: number,
  env: Pick<PageEnv, 'timer'>,
): Promise<number[]> {
  const { frameBytes, sampleBytes, channels } = format
  const highest = new Array<number>(count).fill(0)
  const framesPerBlock = Math.floor(BLOCK_BYTES / frameBytes)
  let blocks = 0
  for (let from = 0; from < frames; from += framesPerBlock) {
    const to = Math.min(frames, from + framesPerBlock)
    const data = view(await stream.take((to - from) * frameBytes))
    const first = Math.max(0, Math.floor((from * count) / frames) - 1)
    const last = Math.min(count - 1, Math.ceil((to * count) / frames))
    for (let bin = first; bin <= last; bin += 1) {
      const start = Math.floor((bin * frames) / count)
      const end = Math.max(start + 1, Math.floor(((bin + 1) * frames) / count))
      const stride = Math.max(1, Math.ceil((end - start) / FRAMES_PER_BIN))
      const skipped = Math.max(0, Math.ceil((from - start) / stride))
      for (let frame = start + skipped * stride; frame < Math.min(end, to); frame += stride) {
        for (let channel = 0; channel < channels; channel += 1) {
          const offset = (frame - from) * frameBytes + channel * sampleBytes
          highest[bin] = Math.max(highest[bin]!, sample(data, offset, format, littleEndian))
        }
      }
    }
    blocks += 1
    if (blocks % BLOCKS_AT_A_TIME === 0) await new Promise<void>((resolve) => env.timer(0, resolve))
  }
  return normalizePeaks(highest)
}
