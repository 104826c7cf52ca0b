import { dirname } from 'node:path'
import { type Files, isMissing, type Patiently } from './files'
import { temporaryName } from './temporaries'

/** A large text comes in pieces, so that making it never stops the program for long. */
export type FileText = string | AsyncIterable<string>

export interface ReplaceOptions {
  files: Files
  patiently: Patiently
  /** Where the version that gets replaced is kept; without it that version is given up. */
  keepAs?: string
  /** The new text is in place; only the kept version or the folder's record was not written. */
  onKeepFailed(error: unknown): void
}

/**
 * Replaces a file as a whole. A complete file stands in place at every instant, so a process that is
 * killed or a disk that fills up leaves either the old text or the new one.
 */
export async function replaceFile(file: string, text: FileText, options: ReplaceOptions): Promise<void> {
  const { files, patiently, keepAs } = options
  const fresh = temporaryName(file)
  let kept: string | undefined
  try {
    await writeFlushed(files, fresh, text)
    if (keepAs !== undefined) {
      kept = temporaryName(file)
      if (!(await secondName(files, file, kept))) kept = undefined
    }
    await patiently(() => files.rename(fresh, file))
  } catch (error) {
    for (const left of [fresh, kept]) {
      if (left !== undefined) await files.rm(left, { force: true }).catch(() => {})
    }
    throw error
  }
  try {
    const previous = kept
    if (previous !== undefined && keepAs !== undefined) {
      await patiently(() => files.rename(previous, keepAs))
    }
    await flushFolder(files, dirname(file))
  } catch (error) {
    options.onKeepFailed(error)
  }
}

async function writeFlushed(files: Files, path: string, text: FileText): Promise<void> {
  const handle = await files.open(path, 'wx', 0o600)
  try {
    for await (const piece of typeof text === 'string' ? [text] : text) await handle.writeFile(piece)
    await handle.sync()
  } finally {
    await handle.close()
  }
}

/** A hard link, or a copy where the file system has none; false when there is no file yet. */
export async function secondName(files: Files, file: string, name: string): Promise<boolean> {
  try {
    await files.link(file, name)
    return true
  } catch (error) {
    if (isMissing(error)) return false
  }
  await files.copyFile(file, name)
  const handle = await files.open(name, 'r+')
  try {
    await handle.sync()
  } finally {
    await handle.close()
  }
  return true
}

/** Makes the renames outlive a power cut; some systems can't open a folder, and need no such call. */
export async function flushFolder(files: Files, folder: string): Promise<void> {
  const handle = await files.open(folder, 'r').catch(() => null)
  if (handle === null) return
  try {
    await handle.sync().catch(() => {})
  } finally {
    await handle.close()
  }
}
