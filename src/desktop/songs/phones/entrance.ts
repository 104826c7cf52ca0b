import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { type OpenServer, openServer } from '../../lan/server'
import { answerFailure } from './answer'
import { route, type SongDesk } from './requests'

const LIMITS = {
  maxHeaderSize: 8192,
  headersTimeout: 15_000,
  requestTimeout: 15 * 60_000,
  keepAliveTimeout: 3000,
  // Node looks for late requests only this often.
  connectionsCheckingInterval: 2000,
}
const IDLE_MS = 45_000

/** The server that phones reach, at a port that the system chooses. */
export async function openEntrance(desk: SongDesk): Promise<OpenServer> {
  const jobs = new Set<Promise<void>>()
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    await route(desk, request, response).catch((error) => answerFailure(request, response, error))
  }
  const http = createServer(LIMITS, (request, response) => {
    const job = answer(request, response).finally(() => jobs.delete(job))
    jobs.add(job)
  })
  http.maxHeadersCount = 30
  http.maxConnections = 16
  // Many phones share them: none holds one for what it may ask later.
  http.maxRequestsPerSocket = 1
  http.setTimeout(IDLE_MS)
  http.on('connection', (socket) => {
    const leave = socket.remoteAddress ? desk.peers.connect(socket.remoteAddress) : null
    if (leave) socket.once('close', leave)
    else socket.destroy()
  })
  const server = await openServer(http, { address: '0.0.0.0', port: 0, answersNonsense: false })
  return {
    port: server.port,
    /** Ends when nothing that a phone has asked for is under way any more. */
    async close() {
      await server.close()
      await Promise.allSettled(jobs)
    },
  }
}
