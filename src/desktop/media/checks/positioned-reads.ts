import { type FileHandle, open } from 'node:fs/promises'
import { abortable, throwIfAborted } from '../../jobs/cancellation'

/** Reads single ranges of a file, without ever waiting longer than its caller. */
export interface RangeReader {
  readonly size: number
  /** Fewer bytes than asked for at the end of the file. */
  read: (at: number, length: number) => Promise<Buffer>
}

export async function readingRanges<T>(
  path: string,
  size: number,
  signal: AbortSignal | undefined,
  use: (reader: RangeReader) => Promise<T>,
): Promise<T> {
  throwIfAborted(signal)
  const file = await abortable(open(path, 'r'), signal, (late) => late.close())
  const read = async (at: number, length: number) => {
    const wanted = Buffer.alloc(Math.max(0, Math.min(length, size - at)))
    let done = 0
    while (done < wanted.length) {
      throwIfAborted(signal)
      const reading = file.read(wanted, done, wanted.length - done, at + done)
      const { bytesRead } = await abortable(reading, signal)
      if (bytesRead === 0) break
      done += bytesRead
    }
    return wanted.subarray(0, done)
  }
  try {
    return await use({ size, read })
  } finally {
    await closeFor(file, signal)
  }
}

async function closeFor(file: FileHandle, signal?: AbortSignal): Promise<void> {
  const closing = file.close()
  if (signal?.aborted) closing.catch(() => {})
  else await closing
}
