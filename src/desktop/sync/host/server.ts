import { createServer, type IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'
import type { Duplex } from 'node:stream'
import { type WebSocket, WebSocketServer } from 'ws'
import { MAX_FOLLOWERS } from '#shared/sync/records'
import { type OpenServer, openServer } from '../../lan/server'
import { HEALTH_PATH, healthAnswer } from '../checks/health'
import type { SyncClock } from '../clock'
import { lanHost, remoteAddress } from '../wire/addresses'
import { MAX_MESSAGE_BYTES } from '../wire/channel'
import { closeSoon } from '../wire/close-soon'
import { RateWindow } from '../wire/rate-window'

const HEALTH_ANSWERS_A_SECOND = 32
/** Connections that have not paired: those that try to, and those that only ask who is there. */
const MAX_STRANGERS = 4
/** Each follower has one for the show and one for its music; the others are for strangers. */
const MAX_CONNECTIONS = MAX_FOLLOWERS * 2 + 8

const REFUSALS = {
  403: 'Forbidden',
  404: 'Not Found',
  429: 'Too Many Requests',
  503: 'Service Unavailable',
} as const
export type Refusal = keyof typeof REFUSALS

/** One address of the service. */
export interface Route {
  /** Why this computer may not come in now. Asked once, right before `accept`. */
  refuses(address: string): Refusal | null
  accept(connection: WebSocket, socket: Socket): void
}

export interface HostServerOptions {
  port: number
  deviceId: string
  clock: SyncClock
  /** Where followers come in. */
  route(path: string): Route | null
  /** Something went wrong that stops nothing. */
  failed(): void
}

export interface HostServer extends OpenServer {
  /** Whether a stranger has to wait outside. */
  crowded(): boolean
  /** From now on it is no stranger. */
  admit(connection: WebSocket): void
}

/** The service of a host on all networks. A web page, and a computer outside of them, get a refusal only. */
export async function openHostServer({
  port,
  deviceId,
  clock,
  route,
  failed,
}: HostServerOptions): Promise<HostServer> {
  const strangers = new Set<WebSocket>()
  const crowded = () => strangers.size >= MAX_STRANGERS
  const health = new RateWindow(clock, HEALTH_ANSWERS_A_SECOND)
  const answer = JSON.stringify(healthAnswer(deviceId))
  const upgrades = new WebSocketServer({
    noServer: true,
    clientTracking: false,
    maxPayload: MAX_MESSAGE_BYTES,
    perMessageDeflate: false,
  })
  const server = createServer({
    headersTimeout: 5000,
    requestTimeout: 5000,
    keepAliveTimeout: 2000,
    connectionsCheckingInterval: 2000,
  })
  server.maxConnections = MAX_CONNECTIONS
  server.timeout = 10_000

  const isWelcome = ({ headers, socket }: IncomingMessage) =>
    lanHost(remoteAddress(socket)) && headers.origin === undefined
  const healthRoute: Route = {
    refuses: () => (crowded() || !health.pass() ? 429 : null),
    accept(connection) {
      connection.send(answer)
      closeSoon(connection, clock)
    },
  }

  server.on('request', (request, response) => {
    const close = { Connection: 'close' }
    if (request.url !== HEALTH_PATH || request.method !== 'GET' || !isWelcome(request)) {
      response.writeHead(404).end()
    } else if (!health.pass()) {
      response.writeHead(429, { ...close, 'Retry-After': '1' }).end()
    } else {
      const headers = { ...close, 'Content-Type': 'application/json', 'Cache-Control': 'no-store' }
      response.writeHead(200, headers).end(answer)
    }
  })
  server.on('upgrade', (request, socket, head) => {
    const address = remoteAddress(socket as Socket)
    const path = request.url ?? ''
    const found = path === HEALTH_PATH ? healthRoute : route(path)
    const refusal = !isWelcome(request) ? 403 : found ? found.refuses(address) : 404
    if (!found || refusal) return rejectUpgrade(socket, refusal ?? 404)
    upgrades.handleUpgrade(request, socket, head, (connection) => {
      strangers.add(connection)
      connection.on('close', () => strangers.delete(connection))
      // What goes wrong with a connection ends it, and its end is what counts.
      connection.on('error', () => {})
      found.accept(connection, socket as Socket)
    })
  })
  const listening = await openServer(server, { address: '0.0.0.0', port, answersNonsense: false })
  server.on('error', failed)

  return { ...listening, crowded, admit: (connection) => void strangers.delete(connection) }
}

function rejectUpgrade(socket: Duplex, status: Refusal): void {
  const head = [
    `HTTP/1.1 ${status} ${REFUSALS[status]}`,
    'Connection: close',
    ...(status === 429 ? ['Retry-After: 60'] : []),
    'Content-Length: 0',
  ]
  socket.on('error', () => {})
  socket.end(`${head.join('\r\n')}\r\n\r\n`, () => socket.destroy())
}
