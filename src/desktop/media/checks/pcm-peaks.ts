import { createHash, type Hash } from 'node:crypto'
import {
  FINE_WAVEFORM_BINS,
  WAVEFORM_DETAIL_BINS,
  WAVEFORM_DETAIL_VERSION,
  WAVEFORM_OVERVIEW_VALUES,
  type WaveformDetail,
} from '#shared/media/waveform-detail'
import { type WavFormat, WavStream } from './wav-stream'

const CAPACITY = 2 * FINE_WAVEFORM_BINS
const FULL_SCALE = 32_768

/** The checksum of all decoded samples, with which a FLAC can prove them. */
export interface PcmIntegrity {
  format: 's16le' | 'flac-native-le'
  bitsPerSample: number
  channels: number
  sampleRate: number
  frames: number
  md5: string
}

const isDecoded = ({ encoding, bitsPerSample, channels, sampleRate, blockAlign }: WavFormat) =>
  encoding === 'integer' &&
  bitsPerSample === 16 &&
  channels >= 1 &&
  channels <= 32 &&
  sampleRate > 0 &&
  blockAlign === channels * 2

/**
 * The levels of a decoded file, out of one pass and in the same memory whatever its length: a fixed
 * number of cells, each the loudest sample of any channel over its frames, joined in pairs when full.
 */
export class PcmPeaks {
  readonly #stream = new WavStream(isDecoded, (bytes, format) => this.#add(bytes, format))
  readonly #peaks = new Uint16Array(CAPACITY)
  readonly #hash: Hash | undefined
  #digest: string | undefined
  #cells = 0
  #framesPerCell = 1
  /** Frames in the cell that is being filled. */
  #cellFrames = 0

  constructor({ hashPcm = false }: { hashPcm?: boolean } = {}) {
    this.#hash = hashPcm ? openMd5() : undefined
  }

  get frames(): number {
    return this.#cells * this.#framesPerCell + this.#cellFrames
  }

  get sampleRate(): number {
    return this.#stream.format?.sampleRate ?? 0
  }

  get channels(): number {
    return this.#stream.format?.channels ?? 0
  }

  /** Takes the next piece of the decoder's WAV stream. */
  push(bytes: Buffer): void {
    this.#stream.push(bytes)
  }

  /** The overview, scaled to the loudest part of the file; empty when there was no sound at all. */
  finish(): number[] {
    if (!this.#stream.complete) throw new Error('波形解码数据不完整')
    if (this.frames === 0) return []
    const bins = this.#bins(WAVEFORM_OVERVIEW_VALUES)
    const loudest = Math.max(1, ...bins)
    return Array.from(bins, (peak) => Math.round((peak / loudest) * 1000) / 1000)
  }

  detail(bins = WAVEFORM_DETAIL_BINS): WaveformDetail | undefined {
    if (this.frames === 0) return undefined
    const levels = Uint8Array.from(this.#bins(bins), (peak) =>
      Math.round(255 * Math.sqrt(Math.min(1, peak / FULL_SCALE))),
    )
    return { v: WAVEFORM_DETAIL_VERSION, bins, peak: Buffer.from(levels).toString('base64') }
  }

  fineDetail(): WaveformDetail | undefined {
    return this.detail(Math.max(64, Math.min(FINE_WAVEFORM_BINS, this.frames)))
  }

  pcmIntegrity(): PcmIntegrity | undefined {
    if (!this.#hash || !this.#stream.complete || this.frames === 0) return undefined
    this.#digest ??= this.#hash.digest('hex')
    return {
      format: 's16le',
      bitsPerSample: 16,
      channels: this.channels,
      sampleRate: this.sampleRate,
      frames: this.frames,
      md5: this.#digest,
    }
  }

  #add(bytes: Buffer, { channels }: WavFormat): void {
    this.#hash?.update(bytes)
    const samples = asSamples(bytes)
    const end = samples.length
    for (let at = 0; at < end; ) {
      if (this.#cells === CAPACITY) this.#joinPairs()
      const stop = Math.min(end, at + (this.#framesPerCell - this.#cellFrames) * channels)
      this.#peaks[this.#cells] = Math.max(this.#peaks[this.#cells] as number, loudest(samples, at, stop))
      this.#cellFrames += (stop - at) / channels
      at = stop
      if (this.#cellFrames === this.#framesPerCell) {
        this.#cellFrames = 0
        this.#cells += 1
      }
    }
  }

  #joinPairs(): void {
    const peaks = this.#peaks
    const half = CAPACITY / 2
    for (let cell = 0; cell < half; cell++) {
      peaks[cell] = Math.max(peaks[2 * cell] as number, peaks[2 * cell + 1] as number)
    }
    peaks.fill(0, half)
    this.#cells = half
    this.#framesPerCell *= 2
  }

  /** The loudest sample of each of `count` equal spans; short files share cells between spans. */
  #bins(count: number): Uint16Array {
    const cells = this.#cells + (this.#cellFrames > 0 ? 1 : 0)
    const span = count * this.#framesPerCell
    return Uint16Array.from({ length: count }, (_, bin) => {
      const first = Math.floor((bin * this.frames) / span)
      const last = Math.min(cells, Math.max(first + 1, Math.ceil(((bin + 1) * this.frames) / span)))
      let peak = 0
      for (let cell = first; cell < last; cell++) peak = Math.max(peak, this.#peaks[cell] as number)
      return peak
    })
  }
}

/** Four samples at a turn: most of a check's own time is spent here. */
function loudest(samples: Int16Array, from: number, end: number): number {
  let low = 0
  let high = 0
  let at = from
  for (const last = end - 3; at < last; at += 4) {
    const a = samples[at] as number
    const b = samples[at + 1] as number
    const c = samples[at + 2] as number
    const d = samples[at + 3] as number
    if (a > high) high = a
    else if (a < low) low = a
    if (b > high) high = b
    else if (b < low) low = b
    if (c > high) high = c
    else if (c < low) low = c
    if (d > high) high = d
    else if (d < low) low = d
  }
  for (; at < end; at++) {
    const sample = samples[at] as number
    if (sample > high) high = sample
    else if (sample < low) low = sample
  }
  return Math.max(high, -low)
}

/** All systems that this runs on are little-endian, as the stream is. */
function asSamples(bytes: Buffer): Int16Array {
  const { buffer, byteOffset, length } = bytes.byteOffset % 2 === 0 ? bytes : new Uint8Array(bytes)
  return new Int16Array(buffer, byteOffset, length / 2)
}

/** Without MD5 on this system a file merely can't prove its samples. */
export function openMd5(): Hash | undefined {
  try {
    return createHash('md5')
  } catch {
    return undefined
  }
}
