import type { BigIntStats } from 'node:fs'
import { constants, open } from 'node:fs/promises'

/** A link in the file's place is not followed, and a pipe there keeps nobody waiting. */
const FLAGS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0)

/** The bytes of exactly the file that was looked at: nothing that took its place or grew since. */
export async function readSeenFile(path: string, seen: BigIntStats): Promise<Uint8Array> {
  const changed = () => new Error('文件已变化，请重新选择')
  const handle = await open(path, FLAGS)
  try {
    const opened = await handle.stat({ bigint: true })
    const isSame = opened.dev === seen.dev && opened.ino === seen.ino && opened.size === seen.size
    if (!opened.isFile() || !isSame) throw changed()
    const size = Number(seen.size)
    // One more than expected, so that a file that grows is noticed.
    const buffer = Buffer.alloc(size + 1)
    let filled = 0
    while (filled < buffer.length) {
      const { bytesRead } = await handle.read(buffer, filled, buffer.length - filled, filled)
      if (bytesRead === 0) break
      filled += bytesRead
    }
    if (filled !== size) throw changed()
    return buffer.subarray(0, size)
  } finally {
    await handle.close()
  }
}
