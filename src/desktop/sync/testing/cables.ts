import { EventEmitter } from 'node:events'
import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import type { Stop } from '#shared/scope'
import type { HostServerOptions } from '../host/server'
import type { SyncNetwork } from '../network'

interface Packet {
  readonly from: string
  readonly to: string
  readonly arrive: () => void
}

/** Cables between computers of one process, on the test's clock: what is sent arrives whole, in order, and in time. */
export class TestCables {
  readonly after: (ms: number, run: () => void) => Stop
  /** Milliseconds from one computer to the other. */
  readonly #way: number
  readonly #servers = new Map<string, HostServerOptions & { readonly ends: Set<End> }>()
  /** Computers whose cable is out. */
  readonly #out = new Set<string>()
  #held: Packet[] = []

  constructor(after: (ms: number, run: () => void) => Stop, way = 3) {
    this.after = after
    this.#way = way
  }

  /** The network as the computer with this address sees it. */
  plugIn(own: string): SyncNetwork {
    return {
      connect: (address, openingMs) => {
        const { hostname, host, pathname } = new URL(`ws://${address}`)
        const near = new End(this, own, hostname)
        const late = this.after(openingMs, () => near.fail('ETIMEDOUT', 'Opening handshake has timed out'))
        near.once('close', late).once('open', late)
        this.carry(own, hostname, () => {
          const server = this.#servers.get(host)
          const route = server?.route(pathname)
          const refusal = route ? route.refuses(own) : 404
          if (!server) {
            this.carry(hostname, own, () => near.fail('ECONNREFUSED', `connect ECONNREFUSED ${host}`))
          } else if (!route || refusal) {
            this.carry(hostname, own, () => near.refuse(refusal ?? 404))
          } else {
            const far = new End(this, hostname, own)
            server.ends.add(far)
            far.once('close', () => server.ends.delete(far))
            far.join(near)
            this.carry(hostname, own, () => near.join(far))
            route.accept(far.socket, { remoteAddress: own } as Socket)
          }
        })
        return near.socket
      },
      listen: async (options) => {
        const place = `${own}:${options.port}`
        const ends = new Set<End>()
        this.#servers.set(place, { ...options, ends })
        const close = async () => {
          this.#servers.delete(place)
          for (const end of ends) end.terminate()
        }
        return { port: options.port, close, crowded: () => false, admit() {} }
      },
    }
  }

  pull(address: string): void {
    this.#out.add(address)
  }

  /** What has waited arrives now. */
  plug(address: string): void {
    this.#out.delete(address)
    for (const packet of this.#held.splice(0)) this.carry(packet.from, packet.to, packet.arrive)
  }

  isOut(address: string): boolean {
    return this.#out.has(address)
  }

  carry(from: string, to: string, arrive: () => void): void {
    if (this.#out.has(from) || this.#out.has(to)) this.#held.push({ from, to, arrive })
    else this.after(this.#way, arrive)
  }
}

/** One end of a connection: of a web socket what sessions use of it. */
class End extends EventEmitter {
  readonly OPEN = 1
  readyState = 0
  /** Bytes that have not arrived. */
  bufferedAmount = 0
  readonly #cables: TestCables
  readonly #here: string
  readonly #there: string
  #other: End | null = null

  constructor(cables: TestCables, here: string, there: string) {
    super()
    this.#cables = cables
    this.#here = here
    this.#there = there
  }

  get socket(): WebSocket {
    return this as unknown as WebSocket
  }

  join(other: End): void {
    if (this.readyState === 0) {
      this.#other = other
      this.readyState = 1
      this.emit('open')
    } else other.terminate()
  }

  send(text: string): void {
    if (this.readyState !== 1) return
    this.bufferedAmount += text.length
    this.#tell((other) => {
      this.bufferedAmount -= text.length
      if (other.readyState < 3) other.emit('message', text)
    })
  }

  ping(): void {}

  /** The other computer answers the goodbye. */
  close(code = 1005, reason = ''): void {
    if (this.readyState === 0) this.terminate()
    if (this.readyState !== 1) return
    this.readyState = 2
    this.#tell((other) => {
      other.#tell((self) => self.#end(code, reason))
      other.#end(code, reason)
    })
  }

  terminate(): void {
    if (this.readyState === 0) this.fail('', 'WebSocket was closed before the connection was established')
    if (this.readyState === 3) return
    this.#tell((other) => other.#end(1006, ''))
    this.#end(1006, '')
  }

  /** No connection came of it. */
  fail(code: string, message: string): void {
    if (this.readyState !== 0) return
    this.readyState = 3
    this.#cables.after(0, () => {
      this.emit('error', Object.assign(new Error(message), code && { code }))
      this.emit('close', 1006, Buffer.alloc(0))
    })
  }

  refuse(statusCode: number): void {
    if (this.readyState === 0) this.emit('unexpected-response', {}, { statusCode, resume() {} })
  }

  #tell(arrive: (other: End) => void): void {
    const other = this.#other
    if (other) this.#cables.carry(this.#here, this.#there, () => arrive(other))
  }

  #end(code: number, reason: string): void {
    if (this.readyState === 3) return
    this.readyState = 3
    this.#cables.after(0, () => this.emit('close', code, Buffer.from(reason)))
  }
}
