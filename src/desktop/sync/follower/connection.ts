import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import type { Scope } from '#shared/scope'
import { SUPPORTED_CAPABILITIES } from '#shared/sync/capabilities'
import { isHex32 } from '#shared/sync/projects'
import type { SyncCheck } from '#shared/sync/records'
import { isRecord } from '#shared/values'
import { failure } from '../checks/failure'
import type { SyncTools } from '../tools'
import { type Endpoint, endpointText } from '../wire/addresses'
import { EncryptedChannel } from '../wire/channel'
import { closeSoon } from '../wire/close-soon'
import { Incoming } from '../wire/incoming'
import type { FollowerMessage } from '../wire/messages'
import { adviceFor, adviceForStatus, neverReached } from './advice'
import { answerOlderHost, isOlderCode } from './older-host'

export interface ConnectionOptions {
  readonly tools: SyncTools
  readonly endpoint: Endpoint
  readonly code: string
  /** Of the show that this computer has open. */
  readonly fingerprint: string
  readonly limits: { readonly openingMs: number; readonly pairingMs: number }
  /** Hears what the host says once both know that they have the same code. */
  receive(message: Readonly<Record<string, unknown>>): void
  /** Nothing came of it; the operator reads why. */
  failed(advice: string): void
  closed(end: ConnectionEnd): void
}

export interface ConnectionEnd {
  readonly code: number
  readonly reason: string
  /** A host has answered; else another of its addresses may do. */
  readonly answered: boolean
  /** `failed` has been told. */
  readonly explained: boolean
}

const WRONG_CODE = '同步验证失败，请使用主机当前显示的配对码重新配对；主机重新开启同步后，旧配对码不再有效'

/** One connection to one address of a host, from the first packet to its end. Silent once its scope has ended. */
export class HostConnection {
  readonly endpoint: string
  /** What both computers share since their pairing; null before. */
  key: Buffer | null = null
  /** What it runs over, once it stands. */
  socket: Socket | null = null
  readonly #options: ConnectionOptions
  readonly #scope: Scope
  readonly #socket: WebSocket
  readonly #began: number
  readonly #stopLimit
  #channel: EncryptedChannel | null = null
  #stage: SyncCheck['stage'] = 'websocket'
  #answered = false
  #explained = false

  constructor(scope: Scope, options: ConnectionOptions) {
    const { tools, endpoint, code, limits } = options
    const { clock } = tools
    this.#options = options
    this.#scope = scope
    this.endpoint = endpointText(endpoint)
    this.#began = clock.steady()
    const path = isOlderCode(code) ? '/sync' : '/sync-v2'
    const socket = tools.network.connect(`${this.endpoint}${path}`, limits.openingMs)
    this.#socket = socket
    scope.add(() => socket.terminate())
    this.#stopLimit = scope.add(
      clock.after(limits.pairingMs, () => {
        this.#explain('PAIRING_TIMEOUT', '主机未在时限内完成配对')
        socket.terminate()
      }),
    )
    socket.on('upgrade', (response) => {
      this.socket = response.socket
    })
    socket.on('open', () => {
      if (scope.ended) return
      this.record({
        stage: 'websocket',
        ok: true,
        code: 'WS_CONNECTED',
        message: 'WebSocket 已连通，正在验证配对',
      })
      this.#stage = 'pairing'
    })
    socket.on('unexpected-response', (_request, response) => {
      response.resume()
      const httpStatus = response.statusCode ?? 0
      const message = `WebSocket upgrade returned HTTP ${httpStatus}`
      this.#stage = 'http'
      this.#explain(`HTTP_${httpStatus}`, message, adviceForStatus(httpStatus), { httpStatus })
      socket.terminate()
    })
    socket.on('error', (error) => {
      const { code, message } = failure(error)
      if (neverReached(code)) this.#stage = 'tcp'
      this.#explain(code, message)
    })
    socket.on('close', (closeCode, reason) => {
      if (scope.ended) return
      scope.dispose()
      const end = { code: closeCode, reason: String(reason), answered: this.#answered }
      options.closed({ ...end, explained: this.#explained })
    })
    const refuse = (error: unknown) => {
      const { code, message } = failure(error, 'PAIRING_FAILED')
      this.#explain(code, message, WRONG_CODE)
      socket.terminate()
    }
    const incoming = new Incoming(socket, refuse)
    const pairing = isOlderCode(code) ? this.#recogniseOlderHost(incoming) : this.#pair(incoming)
    pairing.catch(refuse)
  }

  /** The host has taken this follower, so the time for the pairing counts no longer. */
  settled(): void {
    this.#stopLimit()
  }

  send(message: FollowerMessage): boolean {
    return this.#channel?.send(message) ?? false
  }

  close(reason?: string): void {
    closeSoon(this.#socket, this.#options.tools.clock, 1000, reason)
  }

  /** The host's computer is asleep, or the cable is out. */
  drop(): void {
    this.#socket.terminate()
  }

  record(check: Omit<SyncCheck, 'endpoint' | 'durationMs'>, summary?: string): void {
    const { clock, diagnostics } = this.#options.tools
    const durationMs = Math.round(clock.steady() - this.#began)
    diagnostics.record({ endpoint: this.endpoint, durationMs, ...check }, summary)
  }

  /** The first explanation counts: what follows is its consequence. */
  #explain(code: string, message: string, advice = adviceFor(code), more: Partial<SyncCheck> = {}): void {
    if (this.#scope.ended || this.#explained) return
    this.#explained = true
    this.#options.failed(advice)
    this.record({ stage: this.#stage, ok: false, code, message, ...more }, advice)
  }

  async #pair(incoming: Incoming): Promise<void> {
    const { tools, code, fingerprint, receive } = this.#options
    const challenge: unknown = JSON.parse(await incoming.next())
    this.#answered = true
    if (!isRecord(challenge) || challenge.type !== 'srp-challenge' || challenge.version !== 2) {
      throw new Error('Challenge')
    }
    const { id, salt, B } = challenge
    if (!isHex32(id)) throw new Error('Challenge')
    const pairing = tools.createPairing()
    const closePairing = this.#scope.add(() => pairing.close())
    const proof = await pairing.request('client', { code, salt, B })
    const verifying = incoming.next()
    this.#socket.send(JSON.stringify({ type: 'srp-proof', ...proof }))
    const verified: unknown = JSON.parse(await verifying)
    if (!isRecord(verified) || verified.type !== 'srp-verified') throw new Error('Server proof')
    const { key } = await pairing.request('clientProof', { M2: verified.M2 })
    closePairing()
    if (this.#scope.ended) return

    this.key = Buffer.from(key, 'hex')
    const channel = new EncryptedChannel(this.#socket, this.key, id, 'client')
    this.#channel = channel
    incoming.handle((text) => receive(channel.receive(text)))
    const { name } = tools.discovery
    this.send({ type: 'pair', fingerprint, name, capabilities: SUPPORTED_CAPABILITIES })
  }

  async #recogniseOlderHost(incoming: Incoming): Promise<void> {
    const { tools, code, fingerprint, receive } = this.#options
    const first = await incoming.next()
    this.#answered = true
    const { answer, read } = answerOlderHost(first, code, fingerprint, tools.discovery.name)
    incoming.handle((text) => receive(read(text)))
    this.#socket.send(answer)
  }
}
