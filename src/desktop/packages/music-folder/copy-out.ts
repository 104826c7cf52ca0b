import { type FileHandle, mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { t } from '../../text/localization'
import { atExportLocation } from '../format/export-location'

const PIECE_BYTES = 1024 * 1024

export interface CopyOut {
  readonly from: string
  readonly to: string
  readonly size: number
  /** How the operator knows it. */
  readonly name: string
  /** Music plays: after each piece it rests for as long as that took, since the disk is the music's first. */
  readonly gently: boolean
}

export const unreadable = (name: string, cause?: unknown) =>
  new Error(t('音乐素材“{0}”无法读取', [name]), { cause })

/** Copies a stored file to another place, where its folder may be missing. */
export async function copyOut({ from, to, size, name, gently }: CopyOut): Promise<void> {
  const source = await open(from).catch((error) => {
    throw unreadable(name, error)
  })
  try {
    const target = await atExportLocation(async () => {
      await mkdir(dirname(to), { recursive: true })
      return open(to, 'wx')
    })
    try {
      if ((await copyPieces(source, target, gently)) !== size) throw unreadable(name)
      // Who reads "exported" may pull the disk out.
      await atExportLocation(() => target.datasync())
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
}

async function copyPieces(source: FileHandle, target: FileHandle, gently: boolean): Promise<number> {
  const buffer = Buffer.allocUnsafe(PIECE_BYTES)
  for (let copied = 0; ; ) {
    const began = performance.now()
    const { bytesRead } = await source.read(buffer, 0, PIECE_BYTES, null)
    if (bytesRead === 0) return copied
    await atExportLocation(() => target.writeFile(buffer.subarray(0, bytesRead)))
    copied += bytesRead
    if (gently) await delay(performance.now() - began)
  }
}
