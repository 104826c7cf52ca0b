import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { json } from 'node:stream/consumers'
import { type WebSocket, WebSocketServer } from 'ws'
import { type Pages, readPages } from '../../src/desktop/remote/http/pages'
import { digest } from '../../src/desktop/remote/keys'
import { monitorReply, stateReply } from '../../src/desktop/remote/replies'
import type { ActionReply, PhoneMonitorSnapshot, RemoteState } from '../../src/shared/remote/records'
import { estimateServerOffset } from '../../src/shared/remote/server-offset'
import { buildFolder } from '../../tools/places.mjs'
import type { ServicePart } from './online-service'

const ROOT = '/remote/v2/'
/** Its clock is nobody's but its own. */
const AHEAD_MS = 7 * 60_000
const COMMAND_LIVES_MS = 2500
const STATE_LIVES_MS = 5000

type Frame = Record<string, unknown>
type Published = RemoteState & { available: boolean }

/** One computer, as the relay knows it while it is connected. */
interface Room {
  readonly socket: WebSocket
  readonly session: string
  tokenHash: unknown
  monitorTokenHash: unknown
  state: Published | null
  /** When the content was new, on the relay's clock. */
  stateFrom: number
  picture: PhoneMonitorSnapshot | null
  pictureFrom: number
  readonly waiting: Map<string, (reply: ActionReply) => void>
}

/**
 * The makers' relay in small: computers keep a connection to their room, and phones find the pages and the same
 * requests there as in the hall. A test can hold it up, silence it and throw everybody out.
 */
export class RelayService implements ServicePart {
  /** How long commands lie here before they go on. */
  delayMs = 0
  /** It hears, and says nothing any more. */
  silent = false
  /** Given to the next connections as the reason to leave at once. */
  refusal: number | null = null
  /** All that computers have said, newest last. */
  readonly frames: Frame[] = []
  readonly #rooms = new Map<string, Room>()
  readonly #sockets = new WebSocketServer({ noServer: true })
  readonly #readPages: () => Promise<Pages>

  /** By default it serves the built pages. */
  constructor(pages = () => readPages(join(buildFolder, 'phone'))) {
    this.#readPages = pages
  }

  /** All connections break and nobody is remembered, as when it is started anew. */
  end(): void {
    this.#rooms.clear()
    for (const socket of this.#sockets.clients) socket.terminate()
  }

  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean {
    if (request.url !== `${ROOT}desktop`) return false
    this.#sockets.handleUpgrade(request, socket, head, (connection) => {
      if (this.refusal) connection.close(this.refusal)
      else this.#welcome(connection)
    })
    return true
  }

  async answer(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const url = new URL(request.url ?? '', 'http://relay')
    const [, deviceId, path = ''] = url.pathname.match(/^\/remote\/v2\/r\/([\w-]{43})\/(.*)$/) ?? []
    if (!deviceId) return false
    const page = request.method === 'GET' && (await this.#readPages()).get(`/${path}`)
    if (page) {
      response.writeHead(200, { 'Content-Type': page.type }).end(page.content)
      return true
    }
    const [status, body] = await this.#api(this.#rooms.get(deviceId), path, url.searchParams, request)
    response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' })
    response.end(typeof body === 'string' ? body : JSON.stringify(body))
    return true
  }

  #now = () => Date.now() + AHEAD_MS

  #send(socket: WebSocket, frame: Frame): void {
    if (!this.silent) socket.send(JSON.stringify(frame))
  }

  #welcome(socket: WebSocket): void {
    let room: Room | null = null
    const ping = setInterval(() => this.#send(socket, { type: 'ping', time: this.#now() }), 1000).unref()
    socket.on('close', () => {
      clearInterval(ping)
      const error = '电脑连接已断开，指令未确认，请检查播放状态'
      for (const answer of room?.waiting.values() ?? []) answer({ ok: false, error })
    })
    socket.on('message', (data) => {
      const frame: Frame = JSON.parse(String(data))
      this.frames.push(frame)
      if (frame.type === 'hello') room = this.#admit(socket, frame)
      else if (frame.type === 'pong' && room) this.#tellClock(room, frame)
      else if (room && frame.session === room.session) this.#take(room, frame)
    })
  }

  #admit(socket: WebSocket, { secret, tokenHash, monitorTokenHash }: Frame): Room {
    const nothing = { state: null, stateFrom: 0, picture: null, pictureFrom: 0, waiting: new Map() }
    const room: Room = { socket, session: randomUUID(), tokenHash, monitorTokenHash, ...nothing }
    this.#rooms.set(digest(String(secret)), room)
    const abilities = { monitor: true, noticeActions: true, stageAssistant: true }
    this.#send(socket, { type: 'ready', session: room.session, time: this.#now(), ...abilities })
    return room
  }

  #tellClock({ socket, session }: Room, { echoTime, receivedAt, sentAt }: Frame): void {
    const times = { serverSentAt: echoTime, clientReceivedAt: receivedAt, clientSentAt: sentAt }
    const found = estimateServerOffset({ ...times, serverReceivedAt: this.#now() } as never)
    if (found) this.#send(socket, { type: 'clock', session, ...found })
  }

  #take(room: Room, frame: Frame): void {
    const from = Number(frame.sentAt) - Number(frame.ageMs)
    if (frame.type === 'state') {
      room.state = { ...(frame.full ? null : room.state), ...(frame.snapshot as Published) }
      room.stateFrom = from
    } else if (frame.type === 'monitor') {
      room.picture = { ...room.picture, ...(frame.snapshot as PhoneMonitorSnapshot) }
      room.pictureFrom = from
    } else if (frame.type === 'rotate') {
      Object.assign(room, { tokenHash: frame.tokenHash, monitorTokenHash: frame.monitorTokenHash })
    } else if (frame.type === 'ack') {
      const id = String(frame.requestId)
      room.waiting.get(id)?.(frame.ok ? { ok: true, id } : { ok: false, error: String(frame.error) })
    }
  }

  async #api(
    room: Room | undefined,
    path: string,
    query: URLSearchParams,
    request: IncomingMessage,
  ): Promise<[status: number, body: unknown]> {
    if (!room?.state || room.socket.readyState !== room.socket.OPEN) {
      return [503, { error: '电脑未连接，请在电脑开启互联网遥控' }]
    }
    const hash = digest((request.headers.authorization ?? '').replace('Bearer ', ''))
    const { session, socket, tokenHash, monitorTokenHash } = room
    if (hash !== tokenHash && hash !== monitorTokenHash) return [401, { error: '连接已失效，请重新扫码' }]
    const held = (name: string) => query.get(name)
    const now = this.#now()
    const age = now - room.stateFrom
    const available = room.state.available && age < STATE_LIVES_MS

    if (path === 'api/state' && hash === tokenHash) {
      if (held('mode') === 'volume') this.#send(socket, { type: 'interaction', session, tokenHash })
      return [200, stateReply(room.state, held, { available, receivedAt: now, stateAgeMs: age })]
    }
    if (path === 'api/monitor' && hash === monitorTokenHash) {
      this.#send(socket, { type: 'monitorInterest', session, monitorTokenHash })
      const snapshotAgeMs = room.picture ? now - room.pictureFrom : 0
      const facts = { available: room.picture !== null, serverNow: now, snapshotAgeMs, isFresh: available }
      return [200, monitorReply(room.state, room.picture, held, facts)]
    }
    if (path !== 'api/action') return [404, { error: '未找到' }]
    const action = (await json(request)) as { id: string }
    const reply = await this.#command(room, hash, action)
    return reply.ok ? [200, { ok: true, id: action.id }] : [409, reply]
  }

  #command(room: Room, tokenHash: string, action: object): Promise<ActionReply> {
    const requestId = randomUUID()
    const issuedAt = this.#now()
    const times = { issuedAt, expiresAt: issuedAt + COMMAND_LIVES_MS }
    const frame = { type: 'action', session: room.session, requestId, tokenHash, action, ...times }
    return new Promise((resolve) => {
      room.waiting.set(requestId, (reply) => {
        room.waiting.delete(requestId)
        resolve(reply)
      })
      setTimeout(() => this.#send(room.socket, frame), this.delayMs)
    })
  }
}
