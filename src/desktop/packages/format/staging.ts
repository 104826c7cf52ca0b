import { rm } from 'node:fs/promises'
import type { ForeignFiles } from '../../foreign/foreign-files'
import { isCanceled } from '../../jobs/cancellation'
import { settledWithin } from '../../jobs/settled-within'
import { nodeFiles, renameFresh } from '../../storage/files'
import { flushFolder } from '../../storage/replace-file'
import { requireDiskSpace } from '../../system/disk-budget'
import { checkTransfer } from '../transfers/cancellation'
import { atExportLocation, makeStagingFolder } from './export-location'

/** A disk that has gone keeps nobody waiting; what stays on it is cleared away by a later export. */
const CLEARING_MS = 5_000

interface Place {
  readonly foreign: ForeignFiles
  readonly parent: string
  /** How much will be written there. */
  readonly bytes: number
  readonly signal: AbortSignal
}

/** Makes something in a hidden folder beside its later place, and leaves nothing else there. */
export async function inStagingFolder<T>(
  { foreign, parent, bytes, signal }: Place,
  work: (staging: string) => Promise<T>,
): Promise<T> {
  try {
    const staging = await foreign.run('makeStaging', { parent, bytes }, { signal })
    try {
      return await work(staging)
    } finally {
      await settledWithin(foreign.run('clearStaging', { staging, parent }), CLEARING_MS)
    }
  } catch (error) {
    if (isCanceled(error)) checkTransfer(signal)
    throw error
  }
}

export async function makeStaging({ parent, bytes }: { parent: string; bytes: number }): Promise<string> {
  await atExportLocation(() => requireDiskSpace(parent, bytes))
  return makeStagingFolder(parent)
}

export async function clearStaging({ staging, parent }: { staging: string; parent: string }): Promise<void> {
  await rm(staging, { recursive: true, force: true, maxRetries: 3, retryDelay: 100 }).catch(() => {})
  await flushFolder(nodeFiles, parent)
}

/** Puts a finished file in place of whatever has its name. */
export const placeFile = ({ from, to }: { from: string; to: string }): Promise<void> =>
  atExportLocation(() => renameFresh(from, to))
