import { realpath, stat } from 'node:fs/promises'

/** What can be known of a file or folder without reading it. */
export interface Seen {
  /** Its own path, where links led to it. */
  path: string
  isFile: boolean
  isFolder: boolean
  size: number
  mtimeMs: number
  ino: number
  dev: number
}

export async function look(given: string): Promise<Seen> {
  const path = await realpath(given)
  const status = await stat(path)
  const { size, mtimeMs, ino, dev } = status
  return { path, isFile: status.isFile(), isFolder: status.isDirectory(), size, mtimeMs, ino, dev }
}
