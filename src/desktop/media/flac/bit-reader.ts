import { requireValid } from './broken-flac'
import { crc16 } from './crc'
import { type OpenFile, readAt } from './file-ranges'

const BUFFER_BYTES = 65_536
/** Reading 32 bits at once may touch this many bytes behind the last one. */
const MARGIN = 8

/**
 * Reads a file bit by bit from a place to its end, and sums up the check value of all that it has
 * passed. Bits are looked at 32 at a time: most of a FLAC is counted zeros, and there are billions.
 */
export class BitReader {
  readonly #file: OpenFile
  readonly #bytes = new Uint8Array(BUFFER_BYTES + MARGIN)
  readonly #view = new DataView(this.#bytes.buffer)
  /** Where in the file the buffer begins, and how much of it is filled. */
  #start: number
  #filled = 0
  /** The next bit, counted from the beginning of the buffer. */
  #at = 0
  /** Up to this bit 32 more can be read; at the end of the file the last bit. */
  #limit = -1
  #crc = 0
  /** The first byte of the buffer that the check value does not cover yet. */
  #crcFrom = 0

  constructor(file: OpenFile, start: number) {
    this.#file = file
    this.#start = start
    this.#refill()
  }

  /** The place in the file of the next whole byte. */
  get position(): number {
    return this.#start + (this.#at >>> 3)
  }

  get ended(): boolean {
    return this.position >= this.#file.size
  }

  /** The next `count` bits, 1 to 25. */
  bits(count: number): number {
    while (this.#at > this.#limit) this.#refill()
    const window = this.#view.getUint32(this.#at >>> 3) << (this.#at & 7)
    this.#at += count
    return window >>> (32 - count)
  }

  skip(count: number): void {
    this.#at += count
  }

  /** Passes zeros and the one that ends them, and answers how many zeros there were. */
  unary(): number {
    let zeros = 0
    while (this.bits(1) === 0) zeros += 1
    return zeros
  }

  /** Passes `count` numbers that are each a run of zeros, a one, and `parameter` further bits. */
  skipRice(count: number, parameter: number): void {
    const view = this.#view
    const afterZeros = parameter + 1
    let at = this.#at
    let limit = this.#limit
    for (let left = count; left > 0; ) {
      if (at > limit) {
        this.#at = at
        while (this.#at > this.#limit) this.#refill()
        at = this.#at
        limit = this.#limit
      }
      const window = view.getUint32(at >>> 3) << (at & 7)
      if (window === 0) {
        at += 32 - (at & 7)
      } else {
        at += Math.clz32(window) + afterZeros
        left -= 1
      }
    }
    this.#at = at
  }

  /** Begins a new check value, at a whole byte. */
  beginCheck(): void {
    this.#crc = 0
    this.#crcFrom = this.#at >>> 3
  }

  /** Passes the zeros that fill the last byte and the check value that follows, which has to fit. */
  endCheck(): void {
    const filling = -this.#at & 7
    requireValid(filling === 0 || this.bits(filling) === 0)
    this.skip(16)
    while (this.#at > this.#limit) this.#refill()
    // Summed up together with their own check value, sound bytes give zero.
    requireValid(crc16(this.#crc, this.#bytes, this.#crcFrom, this.#at >>> 3) === 0)
  }

  #refill(): void {
    const bytes = this.#bytes
    const passed = Math.min(this.#at >>> 3, this.#filled)
    const rest = this.#file.size - this.#start - this.#filled
    requireValid(rest > 0)
    this.#crc = crc16(this.#crc, bytes, this.#crcFrom, passed)
    this.#crcFrom = 0
    bytes.copyWithin(0, passed, this.#filled)
    this.#start += passed
    this.#at -= 8 * passed
    const kept = this.#filled - passed
    this.#filled = Math.min(BUFFER_BYTES, kept + rest)
    readAt(this.#file, this.#start + kept, bytes.subarray(kept, this.#filled))
    const isLast = this.#start + this.#filled === this.#file.size
    // Behind the end stand zeros, which no number ends in.
    if (isLast) bytes.fill(0, this.#filled, this.#filled + MARGIN)
    this.#limit = 8 * (isLast ? this.#filled : this.#filled - MARGIN)
  }
}
