/*
 * Loads the phone page into memory, keyed by request path, so that a request is only looked up in
 * a map and its path never reaches the disk. One file that can't be read rejects the whole load.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'

export interface PageFile {
  readonly type: string
  readonly data: Buffer
}

const staticFiles = [
  { path: '/', file: 'index.html', type: 'text/html' },
  { path: '/too-old.js', file: 'too-old.js', type: 'text/javascript' },
  { path: '/phone.js', file: 'phone.js', type: 'text/javascript' },
  { path: '/phone.css', file: 'phone.css', type: 'text/css' },
]

/** The page for songs, by address. */
export async function readPage(folder: string): Promise<ReadonlyMap<string, PageFile>> {
  return new Map(
    await Promise.all(
      staticFiles.map(async ({ path, file, type }) => {
        const data = await readFile(join(folder, file))
        return [path, { type: `${type}; charset=utf-8`, data }] as const
      }),
    ),
  )
}
