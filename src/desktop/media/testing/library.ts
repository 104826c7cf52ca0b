import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { inThisProcess } from '../../foreign/testing'
import { SerialQueue } from '../../storage/serial-queue'
import { StateStorage } from '../../storage/state-storage'
import { temporaryFolder } from '../../testing/folder'
import { queueMediaImport } from '../import/import-paths'
import { MediaLibrary } from '../media-library'
import { ffmpegPath } from './tones'

export interface LibrarySetUp {
  /** The data folder of an earlier run. */
  project?: string
  ffmpeg?: string
  /** Only for FLACs that declare more than they hold. */
  flacWorker?: string
  savedMediaIds?: () => Promise<ReadonlySet<string>>
}

/** A media library on a folder of its own, with everything real but the window. */
export async function openLibrary({
  project,
  ffmpeg = ffmpegPath,
  flacWorker = '',
  savedMediaIds,
}: LibrarySetUp = {}) {
  const folder = project ?? (await temporaryFolder())
  const logged: string[] = []
  const log = (message: string) => void logged.push(message)
  const library = new MediaLibrary({
    foreign: inThisProcess,
    project: folder,
    user: join(folder, 'user'),
    storage: new StateStorage({ platform: process.platform, log }),
    library: { writes: new SerialQueue(), savedMediaIds: savedMediaIds ?? (async () => new Set()) },
    ffmpegPath: ffmpeg,
    flacWorker,
    version: 'test',
    log,
  })
  await library.load()
  // Else its timer would write into a folder that has gone with the test.
  onTestFinished(() => library.tools.timings.flush())
  const bringIn = async (...paths: string[]) => {
    const { files, errors } = await queueMediaImport(library.tools, paths)
    return { files, errors, id: files[0]?.id ?? '' }
  }
  return { library, folder, logged, bringIn }
}
