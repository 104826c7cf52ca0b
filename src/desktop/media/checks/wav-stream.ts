const HEADER_LIMIT = 65_536
const NOTHING: Buffer = Buffer.alloc(0)
const PCM_SUBFORMAT = Buffer.from('000000001000800000aa00389b71', 'hex')

export interface WavFormat {
  encoding: 'integer' | 'float' | 'other'
  channels: number
  sampleRate: number
  blockAlign: number
  bitsPerSample: number
}

/**
 * Reads the WAV stream that FFmpeg writes to its output: a header in whatever pieces it comes, then
 * samples up to the end. They are handed on in whole frames, and nothing of a chunk is kept.
 */
export class WavStream {
  /** Known once the samples have begun. */
  format: WavFormat | undefined
  readonly #accepts: (format: WavFormat) => boolean
  readonly #onFrames: (bytes: Buffer, format: WavFormat) => void
  #header = NOTHING
  /** The beginning of a frame whose rest comes with the next chunk. */
  #partial = NOTHING

  constructor(accepts: (format: WavFormat) => boolean, onFrames: (bytes: Buffer, format: WavFormat) => void) {
    this.#accepts = accepts
    this.#onFrames = onFrames
  }

  push(chunk: Buffer): void {
    if (this.format) {
      this.#pass(chunk, this.format)
      return
    }
    this.#header = Buffer.concat([this.#header, chunk])
    const begun = readHeader(this.#header, this.#accepts)
    if (!begun) return
    const samples = this.#header.subarray(begun.samplesAt)
    this.#header = NOTHING
    this.format = begun.format
    this.#pass(samples, begun.format)
  }

  /** Whether the stream ended where a stream may end. */
  get complete(): boolean {
    return this.format !== undefined && this.#partial.length === 0
  }

  #pass(chunk: Buffer, format: WavFormat): void {
    const { blockAlign } = format
    let from = 0
    if (this.#partial.length > 0) {
      from = Math.min(chunk.length, blockAlign - this.#partial.length)
      this.#partial = Buffer.concat([this.#partial, chunk.subarray(0, from)])
      if (this.#partial.length < blockAlign) return
      this.#onFrames(this.#partial, format)
    }
    const end = chunk.length - ((chunk.length - from) % blockAlign)
    if (end > from) this.#onFrames(chunk.subarray(from, end), format)
    this.#partial = end < chunk.length ? Buffer.from(chunk.subarray(end)) : NOTHING
  }
}

/** Null while the header is incomplete. */
function readHeader(
  bytes: Buffer,
  accepts: (format: WavFormat) => boolean,
): { format: WavFormat; samplesAt: number } | null {
  if (bytes.length < 12) return null
  if (bytes.toString('latin1', 0, 4) !== 'RIFF' || bytes.toString('latin1', 8, 12) !== 'WAVE') {
    throw new Error('波形解码输出无效')
  }
  let format: WavFormat | undefined
  for (let at = 12; at + 8 <= bytes.length; ) {
    const id = bytes.toString('latin1', at, at + 4)
    const size = bytes.readUInt32LE(at + 4)
    const body = at + 8
    if (id === 'data') {
      if (!format) throw new Error('波形解码缺少音频格式')
      return { format, samplesAt: body }
    }
    if (size > HEADER_LIMIT || body + size > HEADER_LIMIT) throw new Error('波形解码文件头过大')
    if (body + size > bytes.length) return null
    if (id === 'fmt ') {
      if (size < 16) throw new Error('波形解码格式不完整')
      format = readFormat(bytes.subarray(body, body + size))
      if (!accepts(format)) throw new Error('波形解码格式不受支持')
    }
    at = body + size + (size % 2)
  }
  return null
}

function readFormat(body: Buffer): WavFormat {
  let tag = body.readUInt16LE(0)
  const isExtensible = tag === 0xfffe && body.length >= 40
  if (isExtensible && body.subarray(26, 40).equals(PCM_SUBFORMAT)) tag = body.readUInt16LE(24)
  return {
    encoding: tag === 1 ? 'integer' : tag === 3 ? 'float' : 'other',
    channels: body.readUInt16LE(2),
    sampleRate: body.readUInt32LE(4),
    blockAlign: body.readUInt16LE(12),
    bitsPerSample: body.readUInt16LE(14),
  }
}
