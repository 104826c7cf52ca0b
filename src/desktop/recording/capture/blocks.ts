import type { FileHandle } from 'node:fs/promises'
import { frameBytes, HEADER_BYTES } from './header'

/** Files are copied and read through in blocks of whole frames. */
const BLOCK_BYTES = 256 * 1024

export const brokenCapture = () => new Error('录音文件不完整，请重录')

/** Fills the whole buffer from a place in the file. */
export async function readFully(file: FileHandle, buffer: Buffer, position: number): Promise<void> {
  for (let done = 0; done < buffer.length; ) {
    const { bytesRead } = await file.read(buffer, done, buffer.length - done, position + done)
    if (bytesRead === 0) throw brokenCapture()
    done += bytesRead
  }
}

/** Writes the whole buffer to a place in the file. */
export async function writeFully(
  file: FileHandle,
  buffer: Uint8Array,
  position: number,
  failure = '录音文件写入中断',
): Promise<void> {
  for (let done = 0; done < buffer.length; ) {
    const { bytesWritten } = await file.write(buffer, done, buffer.length - done, position + done)
    if (bytesWritten === 0) throw new Error(failure)
    done += bytesWritten
  }
}

/** The samples of a stretch of frames, block by block; a block is overwritten by the next one. */
export async function* sampleBlocks(
  file: FileHandle,
  channels: number,
  first: number,
  last: number,
): AsyncGenerator<{ samples: Float32Array; frame: number }> {
  const alignment = frameBytes(channels)
  const framesEach = BLOCK_BYTES / alignment
  const samples = new Float32Array(framesEach * channels)
  for (let frame = first; frame < last; frame += framesEach) {
    const frames = Math.min(framesEach, last - frame)
    const block = samples.subarray(0, frames * channels)
    await readFully(file, bytesOf(block), HEADER_BYTES + frame * alignment)
    yield { samples: block, frame }
  }
}

/** The same memory as bytes: the processors that the player runs on are all little-endian. */
export const bytesOf = (samples: Float32Array): Buffer =>
  Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength)
