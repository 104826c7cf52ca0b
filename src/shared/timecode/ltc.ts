import { frameFrom, type TimecodeFrame, timecodeFrameAt } from './frames'
import { isDropFrame, type TimecodeRate } from './rates'

export const LTC_BITS = 80
const SYNC = [0, 0, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 1]
export const SYNC_AT = LTC_BITS - SYNC.length

/** Where a number stands, the lowest bit first: the ones in four bits, the tens in as many as they need. */
const FIELDS = {
  frames: { ones: 0, tens: 8, tensBits: 2 },
  seconds: { ones: 16, tens: 24, tensBits: 3 },
  minutes: { ones: 32, tens: 40, tensBits: 3 },
  hours: { ones: 48, tens: 56, tensBits: 2 },
} as const
const DROP_FLAG = 10

/** The 80 bits of the frame at a position, in the order in which they are sent. */
export function ltcBitsAt(seconds: number, fps: TimecodeRate): Uint8Array {
  const frame = timecodeFrameAt(seconds, fps)
  const bits = new Uint8Array(LTC_BITS)
  const write = (value: number, at: number, count: number) => {
    for (let bit = 0; bit < count; bit++) bits[at + bit] = (value >> bit) & 1
  }
  for (const name of ['frames', 'seconds', 'minutes', 'hours'] as const) {
    const { ones, tens, tensBits } = FIELDS[name]
    write(frame[name] % 10, ones, 4)
    write(Math.floor(frame[name] / 10), tens, tensBits)
  }
  if (frame.dropFrame) bits[DROP_FLAG] = 1
  bits.set(SYNC, SYNC_AT)
  // An even number of zeros: every frame then begins with the same edge.
  const isOdd = bits.reduce((zeros, bit) => zeros + 1 - bit, 0) % 2 === 1
  if (isOdd) bits[fps === 25 ? 59 : 27] = 1
  return bits
}

export const endsWithSync = (bits: ArrayLike<number>): boolean =>
  SYNC.every((bit, at) => bits[bits.length - SYNC.length + at] === bit)

/** What 80 received bits say, forward only; null for what is none, and for another way of counting. */
export function decodeLtcFrame(bits: ArrayLike<number>, fps: TimecodeRate): TimecodeFrame | null {
  if (bits.length !== LTC_BITS || !Array.from(bits).every((bit) => bit === 0 || bit === 1)) return null
  if (!endsWithSync(bits) || (bits[DROP_FLAG] === 1) !== isDropFrame(fps)) return null
  const read = (at: number, count: number) => {
    let value = 0
    for (let bit = 0; bit < count; bit++) value += bits[at + bit]! << bit
    return value
  }
  const number = ({ ones, tens, tensBits }: (typeof FIELDS)[keyof typeof FIELDS]) => {
    const low = read(ones, 4)
    return low > 9 ? Number.NaN : low + 10 * read(tens, tensBits)
  }
  const label = {
    hours: number(FIELDS.hours),
    minutes: number(FIELDS.minutes),
    seconds: number(FIELDS.seconds),
    frames: number(FIELDS.frames),
  }
  return frameFrom(label, fps, { running: true, compensateFrames: 1 })
}
