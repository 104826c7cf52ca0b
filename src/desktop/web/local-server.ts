import { randomBytes, randomInt } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { thrownText } from '#shared/text/failure-text'
import { PRODUCT_NAME } from '#shared/text/product'
import { sameSecret } from '../lan/same-secret'
import { type OpenServer, openServer } from '../lan/server'
import { errorCode } from '../storage/files'
import type { Log } from '../storage/state-storage'
import { t } from '../text/localization'
import { sendFile, sendHtml, sendText } from './answers'
import { errorPage } from './error-page'
import { commonHeaders, contentPolicy, SESSION_HEADER } from './headers'
import { type Invitation, Invitations } from './invitation'
import { serveLoop } from './loop-stream'
import { serveMade } from './made-file'
import { type MediaSource, serveMedia } from './media'
import { EnteredFiles } from './mp3/entered-files'
import {
  type Caption,
  loadRenderer,
  type PageRenderer,
  rendererContext,
  rendererEnvironment,
} from './renderer'
import { findStaticFile } from './static-files'

export interface LocalServer {
  readonly origin: string
  readonly port: number
  /** Known to the windows' request rule only. */
  readonly sessionToken: string
  /** Draws the page ahead, for the window that is invited to it. Fails when the build lacks it. */
  rehearse(): Promise<void>
  /** The page's address for a window that is about to open. */
  invite(): Invitation
  close(): Promise<void>
}

export interface LocalServerOptions {
  /** Holds "client", the files of the page, and "server", its entry. */
  buildFolder: string
  media: MediaSource
  caption: Caption
  log: Log
  /** Asked for first: the browser knows the operator's sound outputs by the page's port. */
  preferredPort?: number | undefined
}

/** Serves the page and its media to our own windows, and to nobody else on this computer. */
export async function startLocalServer(options: LocalServerOptions): Promise<LocalServer> {
  let loading: Promise<PageRenderer> | undefined
  const renderer = () => {
    loading ??= loadRenderer(join(options.buildFolder, 'server', 'index.js'))
    return loading
  }
  const sessionToken = randomBytes(32).toString('base64url')
  const invitations = new Invitations()
  const enteredFiles = new EnteredFiles(options.media)
  let origin = ''
  let ahead: DrawnPage | null = null
  const takeDrawn = () => {
    const page = ahead
    ahead = null
    return page
  }
  const session = () => ({
    ...options,
    renderer,
    sessionToken,
    invitations,
    takeDrawn,
    enteredFiles,
    origin,
  })
  const server = createServer((request, response) => void answer(session(), request, response))
  const { port, close } = await listen(server, options.preferredPort)
  origin = `http://127.0.0.1:${port}`
  return {
    origin,
    port,
    sessionToken,
    async rehearse() {
      ahead = await draw(session(), origin, new Headers())
    },
    invite: () => invitations.create(origin),
    close,
  }
}

/**
 * Windows gives ports from 49152 on and reserves others of them at each boot, so that the next run could not have the
 * same one. The phones' service has those from 20000 to 29999.
 */
const newPort = () => randomInt(30_000, 32_001)
const NEW_PORTS = 20

async function listen(server: Server, preferredPort?: number): Promise<OpenServer> {
  const listenOn = (port: number) => openServer(server, { address: '127.0.0.1', port, answersNonsense: true })
  for (const port of [preferredPort, ...Array.from({ length: NEW_PORTS }, newPort)]) {
    if (port === undefined) continue
    try {
      return await listenOn(port)
    } catch (error) {
      if (!['EADDRINUSE', 'EACCES'].includes(errorCode(error) ?? '')) throw error
    }
  }
  return listenOn(0)
}

interface Session extends LocalServerOptions {
  renderer: () => Promise<PageRenderer>
  sessionToken: string
  invitations: Invitations
  /** The page that was drawn ahead. Its policy is good for one answer. */
  takeDrawn: () => DrawnPage | null
  enteredFiles: EnteredFiles
  origin: string
}

async function answer(session: Session, request: IncomingMessage, response: ServerResponse): Promise<void> {
  try {
    const ours = isOurs(session, request)
    const mayEnter =
      isForUs(session, request) && (ours || (await session.invitations.accept(request.url ?? '')))
    if (!mayEnter) return sendText(response, 403, 'Forbidden')
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      return sendText(response, 405, 'Method Not Allowed', { Allow: 'GET, HEAD' })
    }
    const url = new URL(request.url ?? '/', session.origin)
    if (url.pathname.startsWith('/media/')) {
      const mediaId = url.pathname.slice('/media/'.length)
      const loop = url.searchParams.get('loop')
      if (loop !== null) return await serveLoop(request, response, mediaId, loop, session.media)
      const entries = url.searchParams.get('entries')
      const entered = entries === null ? null : await session.enteredFiles.find(mediaId, entries)
      if (entered) return await serveMade(request, response, entered)
      return await serveMedia(request, response, mediaId, session.media)
    }
    if (url.pathname === '/__ombrix_error') {
      const detail = url.searchParams.get('detail') || '本地播放器界面加载失败。'
      return sendHtml(response, 503, errorPage(t('{0} 无法启动', [PRODUCT_NAME]), detail))
    }
    const file = await findStaticFile(join(session.buildFolder, 'client'), url.pathname)
    if (file) {
      response.writeHead(200, file.headers)
      if (request.method === 'HEAD') response.end()
      else await sendFile(response, file.path)
      return
    }
    await render(session, request, response, url, ours ? null : session.takeDrawn())
  } catch (error) {
    session.log('local request failed', error)
    if (response.headersSent) response.destroy()
    else sendHtml(response, 500, errorPage('本地播放器加载失败', thrownText(error)))
  }
}

/** Keeps out pages that reach us under another name. */
const isForUs = ({ origin }: Session, { headers }: IncomingMessage) =>
  headers.host === origin.slice('http://'.length)

/** Keeps out everything but our windows. */
const isOurs = ({ sessionToken }: Session, { headers }: IncomingMessage) =>
  sameSecret(headers[SESSION_HEADER], sessionToken)

const newPolicy = () => contentPolicy(`'nonce-${randomBytes(18).toString('base64')}'`)

interface DrawnPage {
  status: number
  headers: [name: string, value: string][]
  body: Buffer
}

async function draw(session: Session, address: string | URL, headers: Headers): Promise<DrawnPage> {
  const policy = newPolicy()
  headers.set('Content-Security-Policy', policy)
  const renderer = await session.renderer()
  const environment = rendererEnvironment(join(session.buildFolder, 'client'), session.caption)
  const request = new Request(address, { headers })
  const page = await renderer.fetch(request, environment, rendererContext(session.log))
  return {
    status: page.status,
    headers: [['Cache-Control', 'no-store'], ...page.headers, ...Object.entries(commonHeaders(policy))],
    body: Buffer.from(await page.arrayBuffer()),
  }
}

async function render(
  session: Session,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
  drawn: DrawnPage | null,
): Promise<void> {
  const given = new Headers()
  for (const [name, values] of Object.entries(request.headersDistinct)) {
    if (name !== SESSION_HEADER) for (const value of values ?? []) given.append(name, value)
  }
  const { status, headers, body } = drawn ?? (await draw(session, url, given))
  response.statusCode = status
  for (const [name, value] of headers) response.setHeader(name, value)
  response.end(request.method === 'HEAD' ? undefined : body)
}
