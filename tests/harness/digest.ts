import { createHash } from 'node:crypto'
import { vi } from 'vitest'

/** The browser's own answers when another thread is ready, which no clock of a test moves. */
export function digestAtOnce(): void {
  vi.spyOn(crypto.subtle, 'digest').mockImplementation(async (_, data) => {
    const { buffer, byteOffset, length } = createHash('sha256')
      .update(new Uint8Array(data as ArrayBuffer))
      .digest()
    return buffer.slice(byteOffset, byteOffset + length) as ArrayBuffer
  })
}
