import { promisify } from 'node:util'
import { constants, crc32, deflateRaw } from 'node:zlib'

const BLOCK_BYTES = 1024 * 1024
/** As many as there are threads for them; no more than these blocks are in memory. */
const AT_ONCE = 4

// Fastest level, unknown system, no name and no time.
const HEAD = Buffer.from([0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 4, 255])
const EMPTY_LAST_BLOCK = Buffer.from([3, 0])

/** Each block ends on a whole byte and refers to nothing before it, so that they can be joined as they are. */
const pack = (block: Buffer): Promise<Buffer> =>
  promisify<Buffer, object, Buffer>(deflateRaw)(block, {
    level: constants.Z_BEST_SPEED,
    finishFlush: constants.Z_FULL_FLUSH,
    chunkSize: BLOCK_BYTES,
  })

/** Packs one gzip stream on several threads, block by block, and hands its pieces on in their order. */
export class GzipWriter {
  readonly #output: (bytes: Buffer) => Promise<unknown>
  #block: Buffer = Buffer.allocUnsafe(BLOCK_BYTES)
  /** Packed blocks, to be filled again. */
  readonly #spare: Buffer[] = []
  #filled = 0
  #sum = 0
  #bytes = 0
  /** Settles when all blocks before have been handed on. */
  #last: Promise<unknown>
  #waiting: Promise<unknown>[] = []

  constructor(output: (bytes: Buffer) => Promise<unknown>) {
    this.#output = output
    this.#last = this.#handOn(Promise.resolve(HEAD), Promise.resolve())
  }

  /** Resolves when there is room for more; rejects with the failure of any piece before. The bytes are copied. */
  async write(bytes: Buffer): Promise<void> {
    this.#sum = crc32(bytes, this.#sum)
    this.#bytes += bytes.length
    for (let from = 0; from < bytes.length; ) {
      const copied = bytes.copy(this.#block, this.#filled, from)
      from += copied
      this.#filled += copied
      if (this.#filled === BLOCK_BYTES) await this.#flush()
    }
  }

  async end(): Promise<void> {
    await this.#flush()
    const tail = Buffer.alloc(8)
    tail.writeUInt32LE(this.#sum, 0)
    tail.writeUInt32LE(this.#bytes % 2 ** 32, 4)
    await this.#handOn(Promise.resolve(Buffer.concat([EMPTY_LAST_BLOCK, tail])), this.#last)
  }

  /** Waits until nothing is packed or written any more, whatever became of it. */
  async settled(): Promise<void> {
    await Promise.allSettled([...this.#waiting, this.#last])
  }

  async #flush(): Promise<void> {
    if (this.#filled === 0) return
    const block = this.#block
    const packed = pack(block.subarray(0, this.#filled)).finally(() => this.#spare.push(block))
    this.#last = this.#handOn(packed, this.#last)
    this.#waiting.push(this.#last)
    this.#block = this.#spare.pop() ?? Buffer.allocUnsafe(BLOCK_BYTES)
    this.#filled = 0
    if (this.#waiting.length === AT_ONCE) await this.#waiting.shift()
  }

  #handOn(piece: Promise<Buffer>, before: Promise<unknown>): Promise<unknown> {
    const written = Promise.all([piece, before]).then(([bytes]) => this.#output(bytes))
    // Whoever writes next hears of a failure.
    written.catch(() => {})
    return written
  }
}
