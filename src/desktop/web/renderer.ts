import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { pathToFileURL } from 'node:url'
import type { Log } from '../storage/state-storage'
import { getLocale, type Locale, t } from '../text/localization'
import { findStaticFile } from './static-files'

/** The page's own entry on the server's side: answers every path that is no file. */
export interface PageRenderer {
  fetch(
    request: Request,
    environment: RendererEnvironment,
    context: RendererContext,
  ): Response | Promise<Response>
}

export interface RendererEnvironment {
  /** The built files of the page, under their request paths. */
  ASSETS: { fetch(request: Request): Promise<Response> }
  caption: Caption
  locale: Locale
}

/** Whose the main window's title bar is: the header of the page, or the system's own above it. */
export type Caption = 'page' | 'system'

export interface RendererContext {
  waitUntil(work: Promise<unknown>): void
}

export async function loadRenderer(entry: string): Promise<PageRenderer> {
  const status = await stat(entry).catch(() => null)
  if (!status?.isFile()) throw new Error(t('缺少离线应用文件：{0}', [entry]))
  const module: { default?: Partial<PageRenderer> } = await import(pathToFileURL(entry).href)
  if (typeof module.default?.fetch !== 'function') throw new Error(t('离线应用入口无效'))
  return module.default as PageRenderer
}

export function rendererEnvironment(folder: string, caption: Caption): RendererEnvironment {
  return {
    caption,
    locale: getLocale(),
    ASSETS: {
      async fetch(request) {
        const file = await findStaticFile(folder, new URL(request.url).pathname)
        if (!file) return new Response('Not Found', { status: 404 })
        const body =
          request.method === 'HEAD' ? null : (Readable.toWeb(createReadStream(file.path)) as ReadableStream)
        return new Response(body, { headers: file.headers })
      },
    },
  }
}

export function rendererContext(log: Log): RendererContext {
  return { waitUntil: (work) => void work.catch((error) => log('waitUntil failed', error)) }
}
