import { setTimeout as delay } from 'node:timers/promises'
import { problem } from './problem'

const STRETCH_BYTES = 4 * 1024 * 1024
const BREATH_MS = 4

/** A stage of a stream that lets through exactly the bytes that were announced, and leaves room for the show's sound. */
export function transferPacer(isPlaying: () => boolean, expected: number) {
  return async function* pace(chunks: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
    let passed = 0
    let stretch = 0
    for await (const chunk of chunks) {
      passed += chunk.length
      if (passed > expected) throw problem(413, '文件超出声明大小')
      stretch += chunk.length
      if (stretch >= STRETCH_BYTES) {
        stretch = 0
        if (isPlaying()) await delay(BREATH_MS)
      }
      yield chunk
    }
    if (passed !== expected) throw problem(400, '文件传输不完整，请重试')
  }
}
