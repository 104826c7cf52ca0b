/** Keeps the end of a tool's output, however much it writes. */
export class OutputTail {
  #chunks: Buffer[] = []
  #bytes = 0

  constructor(readonly limit = 8192) {}

  push(chunk: Buffer): void {
    this.#chunks.push(chunk)
    this.#bytes += chunk.length
    if (this.#bytes > 4 * this.limit) this.#shorten()
  }

  toString(): string {
    this.#shorten()
    return this.#chunks[0]?.toString('utf8') ?? ''
  }

  #shorten(): void {
    // A copy, so that the chunks it came from can be released.
    const kept = Buffer.from(Buffer.concat(this.#chunks).subarray(-this.limit))
    this.#chunks = kept.length > 0 ? [kept] : []
    this.#bytes = kept.length
  }
}
