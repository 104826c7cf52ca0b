import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ForeignFiles } from '../../foreign/foreign-files'
import { isMissing, nodeFiles, renameFresh } from '../../storage/files'
import { flushFolder } from '../../storage/replace-file'
import { atExportLocation } from '../format/export-location'
import { inStagingFolder } from '../format/staging'
import type { ReportStep } from '../format/step-progress'
import { checkTransfer } from '../transfers/cancellation'
import { unreadable } from './copy-out'
import { portableName } from './names'
import type { MusicRequest } from './plan'

export interface FolderOptions {
  readonly foreign: ForeignFiles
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
  readonly name: string
  readonly size: number
}

/** Copies music into a new folder, which appears only when it is complete; answers how many files it holds. */
export async function writeMusicFolder(options: FolderOptions): Promise<number> {
  const { foreign, parent, folderName, isPlaying, signal, onProgress, onCommit } = options
  const sources = await findSources(options)
  const bytes = sources.reduce((sum, { size }) => sum + size, 0)
  return inStagingFolder({ foreign, parent, bytes, signal }, async (staging) => {
    // The staging folder is closed to others, which the music isn't to be.
    const folder = join(staging, 'music')
    const total = sources.length
    onProgress({ phase: 'copying', done: 0, total })
    for (const [at, source] of sources.entries()) {
      const to = join(folder, source.name)
      let start = 0
      do {
        const request = { ...source, to, staging, start, gently: isPlaying() }
        start = await foreign.run('copyOut', request, { signal })
      } while (start < source.size)
      onProgress({ phase: 'copying', done: at + 1, total })
    }
    onProgress({ phase: 'finishing' })
    checkTransfer(signal)
    onCommit()
    await foreign.run('placeMusicFolder', { folder, parent, folderName })
    return total
  })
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
    sources.push({ from, name: path, size: status.size })
    onProgress({ phase: 'preparing', done: sources.length, total })
  }
  return sources
}

interface Placing {
  readonly folder: string
  readonly parent: string
  readonly folderName: string
}

/** On some sticks, what a folder holds is not flushed with the files in it. */
async function flushFolders(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await flushFolders(join(folder, entry.name))
  }
  await flushFolder(nodeFiles, folder)
}

/** Gives the finished folder its name. Who reads that it is there may pull the disk out. */
export const placeMusicFolder = ({ folder, parent, folderName }: Placing): Promise<void> =>
  atExportLocation(async () => {
    await flushFolders(folder)
    const target = await freePlace(parent, folderName)
    await renameFresh(folder, target)
  })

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
