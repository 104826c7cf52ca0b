import { type FileHandle, mkdir, open, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { isMissing, nodeFiles, patientlyOn } from '../../storage/files'
import { flushFolder } from '../../storage/replace-file'
import { requireDiskSpace } from '../../system/disk-budget'
import { t } from '../../text/localization'
import { atExportLocation, makeStagingFolder } from '../format/export-location'
import type { ReportStep } from '../format/step-progress'
import { checkTransfer } from '../transfers/cancellation'
import { portableName } from './names'
import type { MusicRequest } from './plan'

const PIECE_BYTES = 1024 * 1024

export interface FolderOptions {
  /** The folder that the operator has chosen. */
  readonly parent: string
  readonly folderName: string
  readonly requests: readonly MusicRequest[]
  /** Where a stored file lies. */
  readonly resolve: (mediaId: string) => { readonly path: string } | null
  readonly isPlaying: () => boolean
  readonly signal: AbortSignal
  readonly onProgress: ReportStep
  /** Called just before the folder appears under its name. */
  readonly onCommit: () => void
}

interface Source {
  readonly from: string
  readonly to: string
  readonly size: number
}

/** Copies music into a new folder, which appears only when it is complete; answers how many files it holds. */
export async function writeMusicFolder(options: FolderOptions): Promise<number> {
  const { parent, requests, signal, onProgress, onCommit } = options
  const sources = await findSources(options)
  const bytes = sources.reduce((sum, { size }) => sum + size, 0)
  const staging = await makeStagingFolder(parent)
  try {
    await atExportLocation(() => requireDiskSpace(parent, bytes))
    // The staging folder is closed to others, which the music isn't to be.
    const folder = join(staging, 'music')
    const total = requests.length
    onProgress({ phase: 'copying', done: 0, total })
    for (const [at, source] of sources.entries()) {
      await copy(source, folder, options)
      onProgress({ phase: 'copying', done: at + 1, total })
    }
    onProgress({ phase: 'finishing' })
    const target = await atExportLocation(() => freePlace(parent, options.folderName))
    checkTransfer(signal)
    onCommit()
    await atExportLocation(() => patientlyOn(process.platform)(() => rename(folder, target)))
    return total
  } finally {
    await rm(staging, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch(() => {})
    await flushFolder(nodeFiles, parent)
  }
}

async function findSources({ requests, resolve, signal, onProgress }: FolderOptions): Promise<Source[]> {
  const total = requests.length
  const sources: Source[] = []
  onProgress({ phase: 'preparing', done: 0, total })
  for (const { mediaId, path } of requests) {
    checkTransfer(signal)
    const from = resolve(mediaId)?.path
    const status = from ? await stat(from).catch(() => null) : null
    if (!from || !status?.isFile()) throw unreadable(path)
    sources.push({ from, to: path, size: status.size })
    onProgress({ phase: 'preparing', done: sources.length, total })
  }
  return sources
}

const unreadable = (path: string, cause?: unknown) => new Error(t('音乐素材“{0}”无法读取', [path]), { cause })

async function copy({ from, to, size }: Source, folder: string, options: FolderOptions): Promise<void> {
  const source = await open(from).catch((error) => {
    throw unreadable(to, error)
  })
  try {
    const path = join(folder, to)
    const target = await atExportLocation(async () => {
      await mkdir(dirname(path), { recursive: true })
      return open(path, 'wx')
    })
    try {
      if ((await copyPieces(source, target, options)) !== size) throw unreadable(to)
      // Who reads "exported" may pull the disk out.
      await atExportLocation(() => target.datasync())
    } finally {
      await target.close()
    }
  } finally {
    await source.close()
  }
}

/** While music plays, it rests after each piece for as long as that took: the disk is the music's first. */
async function copyPieces(
  source: FileHandle,
  target: FileHandle,
  { signal, isPlaying }: FolderOptions,
): Promise<number> {
  const buffer = Buffer.allocUnsafe(PIECE_BYTES)
  for (let copied = 0; ; ) {
    checkTransfer(signal)
    const began = performance.now()
    const { bytesRead } = await source.read(buffer, 0, PIECE_BYTES, null)
    if (bytesRead === 0) return copied
    await atExportLocation(() => target.writeFile(buffer.subarray(0, bytesRead)))
    copied += bytesRead
    if (isPlaying()) await delay(performance.now() - began)
  }
}

/** A name that nothing in the folder has: what is there already is never written into. */
async function freePlace(parent: string, folderName: string): Promise<string> {
  for (let number = 1; ; number += 1) {
    const place = join(parent, portableName(folderName, number === 1 ? '' : ` (${number})`))
    const isFree = await stat(place).then(
      () => false,
      (error) => {
        if (isMissing(error)) return true
        throw error
      },
    )
    if (isFree) return place
  }
}
