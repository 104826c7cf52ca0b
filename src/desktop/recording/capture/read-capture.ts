import type { FileHandle } from 'node:fs/promises'
import { brokenCapture, readFully, writeFully } from './blocks'
import {
  type CaptureFacts,
  frameBytes,
  framesIn,
  HEADER_BYTES,
  MAX_DATA_BYTES,
  readHeader,
  recordingHeader,
} from './header'

/** What a whole capture holds. With `recover`, one whose recorder never finished it is completed first. */
export async function readCapture(file: FileHandle, recover = false): Promise<CaptureFacts> {
  const header = Buffer.alloc(HEADER_BYTES)
  await readFully(file, header, 0)
  const facts = readHeader(header)
  if (!facts) throw brokenCapture()
  const { size } = await file.stat()
  if (facts.frames > 0) {
    if (size !== HEADER_BYTES + facts.frames * frameBytes(facts.channels)) throw brokenCapture()
    return facts
  }
  const frames = framesIn(size, facts.channels)
  if (!recover || frames < 1 || size - HEADER_BYTES > MAX_DATA_BYTES) throw brokenCapture()
  const whole = { ...facts, frames }
  await file.truncate(HEADER_BYTES + frames * frameBytes(facts.channels))
  await writeFully(file, recordingHeader(whole), 0, '无法保存录音恢复信息')
  await file.sync()
  return whole
}
