import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { isMissing } from '../../storage/files'

/** What phones load, by its address. */
export type Pages = ReadonlyMap<string, { readonly type: string; readonly content: Buffer }>

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
}

const REMOTE_PAGE = [
  'index.html',
  'remote.js',
  'remote.css',
  'share-cover-v7.png',
  'share-logo.png',
  'share-logo.svg',
]
/** The remote works without them. */
const FURTHER = [
  'too-old.js',
  'monitor.html',
  'phone-monitor.js',
  'phone-monitor.css',
  'phone-monitor-math.js',
  'cue-text.js',
  'notice-composer.js',
  'notice-composer.css',
  'lyrics-core.js',
  'lyrics-motion.js',
  'lyrics-view.js',
  'lyrics-view.css',
]

/** Reads them anew for each server: what is missing then keeps only the remote from starting. */
export async function readPages(folder: string): Promise<Pages> {
  const read = async (name: string, isNeeded: boolean) => {
    try {
      return [{ name, content: await readFile(join(folder, name)) }]
    } catch (error) {
      if (isNeeded || !isMissing(error)) throw new Error('手机页面文件缺失，请重新安装软件', { cause: error })
      return []
    }
  }
  const files = await Promise.all([
    ...REMOTE_PAGE.map((name) => read(name, true)),
    ...FURTHER.map((name) => read(name, false)),
  ])
  return new Map(
    files.flat().map(({ name, content }) => {
      const path = name === 'index.html' ? '/' : `/${name}`
      return [path, { type: TYPES[extname(name)]!, content }]
    }),
  )
}
