import { type FileHandle, mkdir, open, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { t } from '../../text/localization'
import { atExportLocation } from '../format/export-location'

const PIECE_BYTES = 1024 * 1024
const RANGE_BYTES = 32 * PIECE_BYTES

export interface CopyOut {
  readonly from: string
  readonly to: string
  /** Made for this export, and holds all that was copied before. */
  readonly staging: string
  readonly size: number
  /** Where the range begins that is to be copied now. */
  readonly start: number
  /** How the operator knows it. */
  readonly name: string
  /** Music plays: after each piece it rests for as long as that took, since the disk is the music's first. */
  readonly gently: boolean
}

export const unreadable = (name: string, cause?: unknown) =>
  new Error(t('音乐素材“{0}”无法读取', [name]), { cause })

/**
 * Copies one range of a stored file to another place, where its folder may be missing, and answers where the next one
 * begins. Between two ranges music may have started or stopped.
 */
export async function copyOut({ from, to, staging, size, start, name, gently }: CopyOut): Promise<number> {
  const source = await open(from).catch((error) => {
    throw unreadable(name, error)
  })
  try {
    const target = await atExportLocation(async () => {
      // Of a disk that was pulled out, an empty folder may stay, which would take the rest.
      await stat(staging)
      await mkdir(dirname(to), { recursive: true })
      return open(to, start === 0 ? 'wx' : 'a')
    })
    try {
      const end = await copyPieces(source, target, start, gently)
      if (end !== Math.min(size, start + RANGE_BYTES)) throw unreadable(name)
      // Who reads "exported" may pull the disk out.
      await atExportLocation(() => target.datasync())
      return end
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
}

async function copyPieces(
  source: FileHandle,
  target: FileHandle,
  start: number,
  gently: boolean,
): Promise<number> {
  const buffer = Buffer.allocUnsafe(PIECE_BYTES)
  const end = start + RANGE_BYTES
  let at = start
  while (at < end) {
    const began = performance.now()
    const { bytesRead } = await source.read(buffer, 0, Math.min(PIECE_BYTES, end - at), at)
    if (bytesRead === 0) break
    await atExportLocation(() => target.writeFile(buffer.subarray(0, bytesRead)))
    at += bytesRead
    if (gently) await delay(performance.now() - began)
  }
  return at
}
