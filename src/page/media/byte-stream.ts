import { inspectionError } from './audio-errors'

/** The largest piece that is kept at once. */
export const BLOCK_BYTES = 65_536

const fail = (message: string) => inspectionError(message, 'invalid_audio')

/** Reads a response in exact pieces, holding one of them at a time however large the file is. */
export class ByteStream {
  readonly #reader: ReadableStreamDefaultReader<Uint8Array>
  /** What the response says that it holds; unlimited when it doesn't say. */
  readonly #length: number
  #piece: Uint8Array = new Uint8Array()
  /** Bytes that were taken or skipped. */
  position = 0

  constructor(body: ReadableStream<Uint8Array>, declaredLength: number) {
    this.#reader = body.getReader()
    this.#length = declaredLength > 0 ? declaredLength : Number.POSITIVE_INFINITY
  }

  get left(): number {
    return this.#length - this.position
  }

  async take(bytes: number): Promise<Uint8Array> {
    if (bytes > BLOCK_BYTES) throw fail('WAV 数据长度异常')
    const taken = new Uint8Array(bytes)
    let at = 0
    await this.#pass(bytes, (piece) => {
      taken.set(piece, at)
      at += piece.length
    })
    return taken
  }

  async skip(bytes: number): Promise<void> {
    await this.#pass(bytes, () => {})
  }

  /** Lets go of the response, read to its end or not. */
  async end(): Promise<void> {
    await this.#reader.cancel().catch(() => {})
    this.#reader.releaseLock()
  }

  async #pass(bytes: number, use: (piece: Uint8Array) => void): Promise<void> {
    if (!Number.isSafeInteger(bytes) || bytes < 0) throw fail('WAV 数据长度异常')
    if (bytes > this.left) throw fail('WAV 文件不完整')
    for (let missing = bytes; missing > 0; ) {
      if (this.#piece.length === 0) {
        const { done, value } = await this.#reader.read()
        if (done) throw fail('WAV 文件不完整')
        this.#piece = value
        continue
      }
      const part = this.#piece.subarray(0, missing)
      this.#piece = this.#piece.subarray(part.length)
      missing -= part.length
      this.position += part.length
      use(part)
    }
  }
}
