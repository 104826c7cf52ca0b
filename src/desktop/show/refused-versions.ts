import { readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { isMissing } from '../storage/files'
import type { StateStorage } from '../storage/state-storage'

const MOST = 3

const beginning = (file: string) => `${basename(file, extname(file))}.refused-`

/**
 * Versions of the library that this program never opened and had to replace, oldest first: damaged ones, those
 * of a newer program, and what somebody put there while it ran.
 */
export async function refusedVersions(file: string): Promise<string[]> {
  const names = await readdir(dirname(file))
  return names
    .filter((name) => name.startsWith(beginning(file)))
    .sort()
    .map((name) => join(dirname(file), name))
}

/** Keeps what the file holds now beside it, under the time of its last change. */
export async function keepRefusedVersion(storage: StateStorage, file: string): Promise<void> {
  const time = (await stat(file)).mtime.toISOString().replace(/[:.]/g, '-')
  const kept = join(dirname(file), beginning(file) + time)
  await storage.keepVersion(file, kept)
  const others = (await refusedVersions(file)).filter((path) => path !== kept)
  for (const old of others.slice(0, 1 - MOST)) await rm(old, { force: true }).catch(() => {})
}

/** Tells one version of a file from the next; null without a file. */
export async function versionOf(file: string): Promise<string | null> {
  try {
    const { size, mtimeMs } = await stat(file)
    return `${size} ${mtimeMs}`
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}
