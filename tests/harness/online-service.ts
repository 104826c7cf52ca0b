import {
  createServer,
  type IncomingHttpHeaders,
  type IncomingMessage,
  type Server,
  type ServerResponse,
} from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'

export interface ServiceRequest {
  /** Such as "POST /api/news". */
  readonly route: string
  readonly headers: IncomingHttpHeaders
  /** What its JSON says. */
  readonly body: unknown
}

export interface ServiceReply {
  /** 200 unless given. */
  status?: number
  headers?: Record<string, string>
  /** A text or bytes go as they are, everything else as JSON. */
  body?: unknown
  delayMs?: number
}

/** What a subject answers, by route. */
export type ServiceRoutes = Readonly<Record<string, (request: ServiceRequest) => ServiceReply>>

/** What needs more than an answer to a whole request. Each method tells whether the request was meant for it. */
export interface ServicePart {
  answer(request: IncomingMessage, response: ServerResponse): Promise<boolean>
  connect(request: IncomingMessage, socket: Duplex, head: Buffer): boolean
  /** Lets every connection go. */
  end(): void
}

/** The maker's service in small, on this computer. Each subject brings its routes; a test spoils replies. */
export class OnlineService {
  /** Everything that was asked, the newest last. */
  readonly requests: ServiceRequest[] = []
  /** Given to the next requests, one each, in place of the usual replies. */
  readonly next: ServiceReply[] = []
  #part: ServicePart | null = null
  readonly #server: Server

  private constructor(server: Server) {
    this.#server = server
  }

  static async open(...routes: ServiceRoutes[]): Promise<OnlineService> {
    const all: ServiceRoutes = Object.assign({}, ...routes)
    const server = createServer(async (request, response) => {
      if (await service.#part?.answer(request, response)) return
      const pieces: Buffer[] = []
      for await (const piece of request) pieces.push(piece)
      const text = Buffer.concat(pieces).toString()
      const asked: ServiceRequest = {
        route: `${request.method} ${request.url}`,
        headers: request.headers,
        body: text ? JSON.parse(text) : undefined,
      }
      service.requests.push(asked)
      const reply = service.next.shift() ?? all[asked.route]?.(asked) ?? { status: 404 }
      const { status = 200, headers, body = '', delayMs = 0 } = reply
      await sleep(delayMs)
      response.writeHead(status, headers)
      response.end(typeof body === 'string' || Buffer.isBuffer(body) ? body : JSON.stringify(body))
    })
    const service = new OnlineService(server)
    server.on('upgrade', (request, socket, head) => {
      if (!service.#part?.connect(request, socket, head)) socket.destroy()
    })
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    return service
  }

  /** Brings a part in, also while it runs. */
  add(part: ServicePart): this {
    this.#part = part
    return this
  }

  /** For the variable OMBRIX_SERVICE. */
  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  async end(): Promise<void> {
    this.#part?.end()
    this.#server.closeAllConnections()
    await new Promise((resolve) => this.#server.close(resolve))
  }
}
