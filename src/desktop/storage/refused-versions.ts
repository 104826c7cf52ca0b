import { basename, dirname, extname, join } from 'node:path'
import { type Files, nodeFiles } from './files'

/** So many stay of each file. */
const MOST = 3

const beginning = (file: string) => `${basename(file, extname(file))}.refused-`

/** The file of which a kept version bears the name; null for any other name. */
export const refusedOf = (name: string): string | null =>
  /^(.+)\.refused-[\dTZ-]+$/.exec(name)?.[1]?.concat('.json') ?? null

/**
 * Versions of a file that this program never opened and had to replace, oldest first: damaged ones, those of a newer
 * program, and what could not be read in time.
 */
export async function refusedVersions(
  file: string,
  files: Pick<Files, 'readdir'> = nodeFiles,
): Promise<string[]> {
  const names = await files.readdir(dirname(file))
  return names
    .filter((name) => name.startsWith(beginning(file)))
    .sort()
    .map((name) => join(dirname(file), name))
}

/** Where the version of this time is kept. */
export const refusedName = (file: string, changed: Date): string =>
  join(dirname(file), beginning(file) + changed.toISOString().replace(/[:.]/g, '-'))

/** Makes room for one that has just been kept. */
export async function dropOldRefused(
  file: string,
  kept: string,
  files: Pick<Files, 'readdir' | 'rm'>,
): Promise<void> {
  const others = (await refusedVersions(file, files)).filter((path) => path !== kept)
  for (const old of others.slice(0, 1 - MOST)) await files.rm(old, { force: true }).catch(() => {})
}
