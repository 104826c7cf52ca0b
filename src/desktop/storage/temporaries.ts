import { randomUUID } from 'node:crypto'
import { basename, dirname, join } from 'node:path'
import type { Files } from './files'

const ending = /^\.\d+\.[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}\.tmp$/

/** A sibling of the file, under a name by which a later run recognises it as a left-over. */
export function temporaryName(file: string): string {
  return `${file}.${process.pid}.${randomUUID()}.tmp`
}

/** The name is that of an unfinished write of the file. */
export const isLeftOverOf = (file: string, name: string): boolean =>
  name.startsWith(file) && ending.test(name.slice(file.length))

/** Removes what killed writes of this file and of its backup left behind. */
export async function removeLeftOvers(files: Files, file: string): Promise<void> {
  const folder = dirname(file)
  const names = await files.readdir(folder)
  const owners = [`${basename(file)}.backup`, basename(file)]
  for (const name of names) {
    if (owners.some((owner) => isLeftOverOf(owner, name))) {
      await files.rm(join(folder, name), { force: true })
    }
  }
}
