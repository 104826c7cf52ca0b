import { listLyrics } from '../lyrics/import/listing'
import { readLyrics } from '../lyrics/import/reading'
import { requireWholeLength } from '../media/checks/declared-length'
import { collectAudioInputPaths } from '../media/import/discovery'
import { inspectAudioImportRoots } from '../media/import/roots'
import { copyHashed, hashImportFile } from '../media/store/import-files'
import { ensureExportDirectory } from '../packages/format/export-location'
import { clearStaging, makeStaging, placeFile } from '../packages/format/staging'
import { unpack } from '../packages/format/unpack'
import { copyOut } from '../packages/music-folder/copy-out'
import { placeMusicFolder } from '../packages/music-folder/write-folder'
import { findDrives } from '../system/drives'
import { look } from './look'

/** How a job tells of itself before it is done. */
export interface Telling {
  onProgress(done: number): void
  log(message: string, error: unknown): void
}

/** All that is done with foreign files. What goes in and what comes out is plain data. */
export const JOBS = {
  look,
  findMusic: collectAudioInputPaths,
  inspectRoots: inspectAudioImportRoots,
  hash: hashImportFile,
  copy: copyHashed,
  requireWholeLength: ({ path, size, seconds }: { path: string; size: number; seconds: number }) =>
    requireWholeLength(path, size, seconds),
  unpack,
  ensureExportDirectory,
  makeStaging,
  clearStaging,
  placeFile,
  copyOut,
  placeMusicFolder,
  findDrives,
  listLyrics,
  readLyrics,
} satisfies Record<string, (input: never, telling: Telling) => Promise<unknown>>

export type Jobs = typeof JOBS

/** What fits which job is the matter of `ForeignFiles`, which everybody else asks. */
export function runJob(name: string, input: unknown, telling: Telling): Promise<unknown> {
  const job: (input: never, telling: Telling) => Promise<unknown> = JOBS[name as keyof Jobs]
  return job(input as never, telling)
}
