/*
 * Decides whether a phone's request is heard, and what answers it. The checks narrow step by step:
 * how much its address has asked, then host, origin and network, then the page that needs no key,
 * then the key of a session or file. A refusal is thrown as a problem, which the caller turns into
 * the answer. Only what gets past the short answers is entered in the session's responses, where
 * ending the session can cut it off.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import type { OfferedSong, SongMode, SongRules } from '#shared/songs/records'
import { type InterfaceEntry, octetsOf } from '../../lan/addresses/interfaces'
import { PHONE_HEADERS } from '../../lan/phone-headers'
import { sameSecret } from '../../lan/same-secret'
import type { SongInbox } from '../inbox/inbox'
import { problem } from '../problem'
import type { SongTransferSession } from '../session'
import { json } from './answer'
import { sendSong, turnToFetch } from './downloads'
import type { PageFile } from './pages'
import type { Peers } from './peers'
import { takeUpload, turnOf } from './uploads'

/** What the requests of phones need of the service. */
export interface SongDesk {
  readonly page: ReadonlyMap<string, PageFile>
  readonly peers: Peers
  readonly inbox: SongInbox
  readonly kinds: Pick<SongRules, 'extensions' | 'videoExtensions'>
  session(mode: SongMode): SongTransferSession | null
  /** Phones may be served now. */
  allowed(): boolean
  isPlaying(): boolean
  /** The addresses of this computer. */
  entries(): readonly InterfaceEntry[]
}

const STRANGER = '请连接同一局域网后重新扫码'
const FILE = /^\/get\/([0-9a-f]{48})$/
const TURN = /^\/turn\/([0-9a-f]{32})$/

/** Answers one request, or fails with what its phone is to be told. */
export async function route(
  desk: SongDesk,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  for (const [name, value] of Object.entries(PHONE_HEADERS)) response.setHeader(name, value)
  const { socket, method, headers } = request
  const { remoteAddress, localAddress, localPort } = socket
  if (!remoteAddress || !localAddress) throw problem(403, STRANGER)
  // Counted before the other checks, so that refused requests use up the allowance too. The
  // function it returns notes a failure: after eight of them the address gets 429 until its window
  // of 60 seconds has passed.
  const fail = desk.peers.request(remoteAddress)
  if (!fail) throw problem(429, '请求频繁，请稍后再试')
  const refuse = (message: string) => {
    fail()
    return problem(403, message)
  }

  const host = `${localAddress}:${localPort}`
  // The Host must be the very address and port that the connection reached, so a name that merely
  // resolves to this computer is refused. Origin may be missing, since browsers leave it out of
  // ordinary page loads.
  const isKnown =
    headers.host === host &&
    (headers.origin === undefined || headers.origin === `http://${host}`) &&
    isNeighbour(socket, desk.entries())
  if (!desk.allowed() || !isKnown) throw refuse(STRANGER)
  const { pathname: path, searchParams } = readTarget(request.url, host)

  if (method === 'GET' && path === '/favicon.ico') return void response.writeHead(204).end()
  const page = method === 'GET' ? desk.page.get(path) : undefined
  if (page) return void response.writeHead(200, { 'Content-Type': page.type }).end(page.data)

  const asking = method === 'GET' ? TURN.exec(path)?.[1] : undefined
  const holdsKeyOf = (session: SongTransferSession | null) =>
    session !== null && sameSecret(headers.authorization, `Bearer ${session.key}`)
  // Both directions share the /turn address, and the key tells them apart: with the receive key it
  // is about sending, otherwise it is looked up in the shared session.
  const fetches = path !== '/upload' && !(asking && holdsKeyOf(desk.session('receive')))
  const session = desk.session(fetches ? 'share' : 'receive')
  const key = method === 'GET' ? FILE.exec(path)?.[1] : undefined
  // A song's own key in its address is enough, so a plain link can fetch it without an
  // Authorization header.
  const file = session?.files.find((shared) => sameSecret(key, shared.key))
  const holdsKey = holdsKeyOf(session)
  if (!session?.isOpen || !(file || holdsKey)) throw refuse('二维码已失效，请向音控师获取新码')

  if (method === 'GET' && path === '/upload') {
    const rules: SongRules = { maxSize: desk.inbox.policy.file, ...desk.kinds }
    return json(response, 200, rules)
  }
  if (asking) {
    const turn = fetches ? turnToFetch(asking, session) : turnOf(asking, session, desk.inbox)
    return json(response, 200, turn)
  }
  if (method === 'GET' && path === '/songs') {
    const songs = session.files.map(
      ({ name, size, key }): OfferedSong => ({ name, size, href: `/get/${key}` }),
    )
    return json(response, 200, songs)
  }
  session.responses.add(response)
  // The download now counts among the responses. Left in the line as well, it would count twice
  // and hold up the others.
  if (file) session.line.leave(searchParams.get('turn') ?? '')
  try {
    if (method === 'POST' && path === '/upload') await takeUpload(request, response, session, desk.inbox)
    else if (file) await sendSong(response, session, file, desk.isPlaying)
    else throw problem(404, '此地址不可用')
  } finally {
    session.responses.delete(response)
  }
}

function readTarget(target = '', host: string): URL {
  if (!URL.canParse(target, `http://${host}`)) throw problem(400, '无效的传输地址')
  return new URL(target, `http://${host}`)
}

/** Whether both ends of a connection are in one network of this computer. */
function isNeighbour(
  { localAddress = '', remoteAddress = '' }: Socket,
  entries: readonly InterfaceEntry[],
): boolean {
  const ours = octetsOf(localAddress)
  const theirs = octetsOf(remoteAddress)
  return entries.some(({ address, netmask }) => {
    if (address !== localAddress || netmask === '') return false
    // Only the masked bits must agree: under a mask octet of 240, 17 and 30 both give 16, but 33
    // gives 32.
    return octetsOf(netmask).every((mask, at) => (ours[at]! & mask) === (theirs[at]! & mask))
  })
}
