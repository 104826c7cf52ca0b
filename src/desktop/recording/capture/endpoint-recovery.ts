import { randomBytes } from 'node:crypto'
import { lstat, open, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { renameFresh } from '../../storage/files'
import { brokenCapture, bytesOf, readFully, sampleBlocks, writeFully } from './blocks'
import { framesIn, HEADER_BYTES, readHeader, recordingHeader } from './header'

/** The largest whole capture: a little over 4 GB. */
const MOST_SAFE_BYTES = 0xffff_ffff + 8

/** Makes "take.wav" out of the part of a raw capture that is known to hold nothing of the show. */
export async function recoverEndpointTake(
  draftFolder: string,
  safeSizeFile: string,
  rawCapture: string,
): Promise<void> {
  const safeSize = await readSafeSize(safeSizeFile)
  const raw = await open(rawCapture, 'r')
  const scratch = join(draftFolder, `recover-${randomBytes(12).toString('hex')}`)
  try {
    const header = Buffer.alloc(HEADER_BYTES)
    await readFully(raw, header, 0)
    const facts = readHeader(header)
    const { size } = await raw.stat()
    const frames = facts ? framesIn(Math.min(safeSize, size), facts.channels) : 0
    if (!facts || frames < 1) throw brokenCapture()
    const whole = await open(scratch, 'wx', 0o600)
    try {
      await writeFully(whole, recordingHeader({ ...facts, frames }), 0)
      let position = HEADER_BYTES
      for await (const { samples } of sampleBlocks(raw, facts.channels, 0, frames)) {
        await writeFully(whole, bytesOf(samples), position)
        position += samples.byteLength
      }
      await whole.sync()
    } finally {
      await whole.close()
    }
    await renameFresh(scratch, join(draftFolder, 'take.wav'))
  } finally {
    await raw.close().catch(() => {})
    await rm(scratch, { force: true }).catch(() => {})
  }
}

async function readSafeSize(path: string): Promise<number> {
  const text = await lstat(path).then(
    (facts) => (facts.isFile() && facts.size <= 16 ? readFile(path, 'latin1') : ''),
    () => '',
  )
  const size = /^\d+$/.test(text) ? Number(text) : 0
  if (size <= HEADER_BYTES || size > MOST_SAFE_BYTES) throw new Error('无效的录音恢复信息')
  return size
}
