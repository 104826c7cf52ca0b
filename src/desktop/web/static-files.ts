import { stat } from 'node:fs/promises'
import { extname, isAbsolute, join, relative, resolve } from 'node:path'
import { commonHeaders, type Headers } from './headers'

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

export interface StaticFile {
  path: string
  headers: Headers
}

/** The file that a request path names inside the folder, or null. */
export async function findStaticFile(folder: string, pathname: string): Promise<StaticFile | null> {
  const path = resolveInside(folder, pathname)
  if (path === null) return null
  const status = await stat(path).catch(() => null)
  if (!status?.isFile()) return null
  // Built files under "assets" carry a hash of their content in their names.
  const immutable = pathname.startsWith('/assets/')
  return {
    path,
    headers: {
      ...commonHeaders(),
      'Cache-Control': immutable ? 'public, max-age=31536000, immutable' : 'no-cache',
      'Content-Length': String(status.size),
      'Content-Type': CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
    },
  }
}

/** Escapes such as "%2e%2e%2f" are judged by what they mean, not by how they are written. */
function resolveInside(folder: string, pathname: string): string | null {
  let decoded: string
  try {
    decoded = decodeURIComponent(pathname)
  } catch {
    return null
  }
  if (decoded.includes('\0')) return null
  const path = resolve(join(folder, '.'), `.${decoded}`)
  const inside = relative(folder, path)
  return inside === '..' || /^\.\.[\\/]/.test(inside) || isAbsolute(inside) ? null : path
}
