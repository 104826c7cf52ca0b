import type { BitReader } from './bit-reader'
import { requireValid } from './broken-flac'
import { crc8 } from './crc'
import type { FlacFacts } from './stream-info'

export interface FrameHeader {
  /** Samples of each channel. */
  blockSize: number
  /** Blocks of any size, numbered by their first sample instead of one by one. */
  isVariable: boolean
  /** The channel that holds a difference, which takes one bit more; -1 for none. */
  sideChannel: number
}

/** What has been passed in front of a frame, and so what it has to be numbered with. */
export interface Passed {
  frames: number
  samples: number
}

const SYNC = 0xff
const FIXED = 0xf8
const VARIABLE = 0xf9
const RATES = [0, 88200, 176400, 192000, 8000, 16000, 22050, 24000, 32000, 44100, 48000, 96000]
const DEPTHS = [0, 8, 12, -1, 16, 20, 24, 32]
/** By the code of the channels, from 8 on: left and side, side and right, mid and side. */
const SIDE_CHANNELS = [1, 0, 1]

/** Reads the header at the reader's place; every field has to fit the file and the frames before. */
export function readFrameHeader(reader: BitReader, declared: FlacFacts, passed: Passed): FrameHeader {
  let crc = 0
  const byte = () => {
    const value = reader.bits(8)
    crc = crc8(crc, value)
    return value
  }
  const bytes = (count: number) => (count === 1 ? byte() : 256 * byte() + byte())

  requireValid(byte() === SYNC)
  const strategy = byte()
  requireValid(strategy === FIXED || strategy === VARIABLE)
  const isVariable = strategy === VARIABLE
  const sizes = byte()
  const layout = byte()
  const assignment = layout >> 4
  const depth = DEPTHS[(layout >> 1) & 7] as number
  requireValid(assignment <= 10 && (assignment < 8 ? assignment + 1 : 2) === declared.channels)
  requireValid((depth || declared.bitsPerSample) === declared.bitsPerSample && (layout & 1) === 0)
  requireValid(codedNumber(byte, isVariable ? 7 : 6) === (isVariable ? passed.samples : passed.frames))
  const blockSize = readBlockSize(sizes >> 4, bytes)
  requireValid((readRate(sizes & 15, bytes) || declared.sampleRate) === declared.sampleRate)
  const sum = crc
  requireValid(byte() === sum)
  return { blockSize, isVariable, sideChannel: SIDE_CHANNELS[assignment - 8] ?? -1 }
}

function readBlockSize(code: number, bytes: (count: number) => number): number {
  requireValid(code > 0)
  if (code === 1) return 192
  if (code <= 5) return 144 * 2 ** code
  if (code <= 7) return bytes(code - 5) + 1
  return 2 ** code
}

/** In Hz; 0 when the frame leaves it to the head of the file. */
function readRate(code: number, bytes: (count: number) => number): number {
  requireValid(code < 15)
  if (code === 12) return bytes(1) * 1000
  if (code === 13) return bytes(2)
  if (code === 14) return bytes(2) * 10
  return RATES[code] as number
}

/** A number in as few bytes as it needs; the first tells their count by its leading ones. */
function codedNumber(byte: () => number, maxLength: number): number {
  const first = byte()
  if (first < 0x80) return first
  const length = Math.clz32(~(first << 24))
  requireValid(length >= 2 && length <= maxLength)
  // Up to 36 bits, which is too wide for shifts.
  let value = first & (0x7f >> length)
  for (let more = 1; more < length; more++) {
    const next = byte()
    requireValid(next >> 6 === 0b10)
    value = value * 64 + (next & 63)
  }
  requireValid(value >= (length === 2 ? 2 ** 7 : 2 ** (5 * length - 4)))
  return value
}
