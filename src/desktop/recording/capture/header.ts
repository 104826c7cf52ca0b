export interface SampleFormat {
  rate: number
  channels: number
}

/** What a capture says of its sound. */
export interface CaptureFacts extends SampleFormat {
  frames: number
}

export const HEADER_BYTES = 56
/** The size of the whole file counts 48 bytes of the header too, and has 32 bits. */
export const MAX_DATA_BYTES = 0xffff_ffff - 48

const BYTES_PER_SAMPLE = 4
export const frameBytes = (channels: number) => channels * BYTES_PER_SAMPLE

/** How many whole frames lie behind the header of a file of this size. */
export const framesIn = (fileSize: number, channels: number) =>
  Math.floor((fileSize - HEADER_BYTES) / frameBytes(channels))

/** How a WAV file, and Windows too, describes 32-bit floats. */
export function describeFormat({ rate, channels }: SampleFormat): Buffer {
  const alignment = frameBytes(channels)
  const format = Buffer.alloc(16)
  format.writeUInt16LE(3, 0) // floats
  format.writeUInt16LE(channels, 2)
  format.writeUInt32LE(rate, 4)
  format.writeUInt32LE(rate * alignment, 8)
  format.writeUInt16LE(alignment, 12)
  format.writeUInt16LE(8 * BYTES_PER_SAMPLE, 14)
  return format
}

/** The header of a WAV file of 32-bit floats. One for 0 frames marks a file that is still being written. */
export function recordingHeader({ frames, rate, channels }: CaptureFacts): Buffer {
  const dataBytes = frames * frameBytes(channels)
  if (!Number.isInteger(frames) || frames < 0 || dataBytes > MAX_DATA_BYTES) {
    throw new Error('录音超过 WAV 文件大小上限')
  }
  const header = Buffer.alloc(HEADER_BYTES)
  header.write('RIFF', 0, 'latin1')
  header.writeUInt32LE(dataBytes + 48, 4)
  header.write('WAVEfmt ', 8, 'latin1')
  header.writeUInt32LE(16, 16)
  describeFormat({ rate, channels }).copy(header, 20)
  header.write('fact', 36, 'latin1')
  header.writeUInt32LE(4, 40)
  header.writeUInt32LE(frames, 44)
  header.write('data', 48, 'latin1')
  header.writeUInt32LE(dataBytes, 52)
  return header
}

/** What a header says, or null unless it is to the byte one that `recordingHeader` makes. */
export function readHeader(header: Buffer): CaptureFacts | null {
  const facts = {
    frames: header.readUInt32LE(44),
    rate: header.readUInt32LE(24),
    channels: header.readUInt16LE(22),
  }
  const { frames, rate, channels } = facts
  const possible =
    rate >= 8_000 &&
    rate <= 384_000 &&
    (channels === 1 || channels === 2) &&
    frames * frameBytes(channels) <= MAX_DATA_BYTES
  return possible && header.equals(recordingHeader(facts)) ? facts : null
}
