import type { Socket } from 'node:net'
import { Scope } from '#shared/scope'
import { channelCapabilities } from '#shared/sync/capabilities'
import type { SyncFrame, SyncFrameEnvelope } from '#shared/sync/frames'
import { NO_SESSION, type SessionStatus } from '#shared/sync/no-session'
import { isCount, isRevision, validProject } from '#shared/sync/projects'
import type { SyncProject } from '#shared/sync/records'
import { probeEndpoints } from '../checks/probes'
import { withHelp } from '../status'
import type { FollowerEvents, SyncTools } from '../tools'
import { type Endpoint, endpointText } from '../wire/addresses'
import { isGlobalStop } from '../wire/messages'
import { LOST_AFTER_MS } from '../wire/silence'
import { adviceFor } from './advice'
import { Binding } from './binding'
import { type ConnectionEnd, HostConnection } from './connection'
import { FollowerContent } from './content'
import { HostClock } from './host-clock'
import { HostSilence } from './host-silence'

/** Within this time a host is tried at its other addresses, too. */
const ALL_ADDRESSES_MS = 18_000
const PROBE_MS = 1300
const MAX_ADDRESSES = 3
const OPENING_MS = 6000
const OPENING_BEFORE_OTHERS_MS = 3500
const PAIRING_MS = 10_000
const PING_MS = 1000
/** Frames out of this range say nothing about now. A clock's estimate may be a little ahead. */
const FRAME_AGE = { from: -100, to: 750 }

const LOST = '同步连接已断开，各机继续当前播放；确认连接后请重新配对'
const HOST_ENDED = '主机已结束同步，各机继续当前播放；需要跟随时请重新配对。'
const ASLEEP = '本机休眠后已退出跟随；需要跟随时请重新配对。'

export interface FollowerRequest {
  readonly fingerprint: string
  readonly name: string
  readonly globalStopRevision: number
  /** As it was typed or picked. */
  readonly target: { readonly host: string; readonly deviceId?: string }
  readonly code: string
}

/** This computer follows another one, or has lost it. Whatever it opens ends with it. */
export class FollowerSession {
  readonly role = 'follower'
  readonly scope = new Scope()
  readonly target: FollowerRequest['target']
  readonly content: FollowerContent
  readonly #tools: SyncTools
  readonly #events: FollowerEvents
  readonly #code: string
  readonly #hostClock = new HostClock()
  readonly #silence: HostSilence
  readonly #binding = new Binding()
  #show: { readonly fingerprint: string; readonly name: string }
  #connection: HostConnection | null = null
  #stopPings = () => {}
  #lastPong = 0
  #authenticated = false
  #ready = false
  #hostGoesOn = false
  #globalStopRevision: number
  #error = ''

  constructor(tools: SyncTools, events: FollowerEvents, request: FollowerRequest) {
    this.#tools = tools
    this.#events = events
    this.target = request.target
    this.#code = request.code
    this.#show = { fingerprint: request.fingerprint, name: request.name }
    this.#globalStopRevision = request.globalStopRevision
    this.content = new FollowerContent(tools, events, this)
    this.#silence = new HostSilence(tools.clock, this.scope, tools.changed)
  }

  end(): Promise<void> {
    this.scope.dispose()
    return Promise.resolve()
  }

  get sockets(): Socket[] {
    const socket = this.#connection?.socket
    return socket ? [socket] : []
  }

  get connection(): HostConnection | null {
    return this.#connection
  }

  get authenticated(): boolean {
    return this.#authenticated
  }

  /** Whether frames are taken. */
  get ready(): boolean {
    return this.#ready
  }

  get hostGoesOn(): boolean {
    return this.#hostGoesOn
  }

  get globalStopRevision(): number {
    return this.#globalStopRevision
  }

  status(): SessionStatus {
    const binding = this.#binding.status()
    return {
      ...NO_SESSION,
      project: this.#binding.open,
      ...(binding && { projectBinding: binding }),
      globalStopRevision: this.#globalStopRevision,
      authenticated: this.#authenticated,
      content: this.content.state,
      contentRevision: this.content.revision,
      role: 'follower',
      connected: this.#ready,
      hostSilent: this.#silence.on,
      hostEnded: this.#error === HOST_ENDED,
      name: this.#show.name,
      error: this.#error,
      latencyMs: this.#hostClock.roundTrip,
    }
  }

  /** Looks for the best way to the host, and sets out. What comes of it, the status tells. */
  async connect(endpoints: readonly Endpoint[], signal: AbortSignal): Promise<void> {
    const { clock, diagnostics } = this.#tools
    const deadline = clock.steady() + ALL_ADDRESSES_MS
    diagnostics.begin(this.target.host, '正在连接选中的同步主机')
    const ways = endpoints.length > 1 ? await this.#bestOf(endpoints, signal) : endpoints
    if (signal.aborted || this.scope.ended) return
    if (ways.length > 0) return this.#try(ways, deadline)
    this.#error = '发现的主机地址已属于另一台设备，请刷新附近设备后重新选择'
    diagnostics.end('failed', this.#error)
    this.#tools.changed()
  }

  /** An address may belong to another computer by now; nobody shall type a code into that one. */
  async #bestOf(endpoints: readonly Endpoint[], signal: AbortSignal): Promise<Endpoint[]> {
    const { deviceId } = this.target
    const { clock, diagnostics } = this.#tools
    const about = { clock, signal, timeoutMs: PROBE_MS, expectedId: deviceId }
    const results = await probeEndpoints(endpoints, about)
    if (signal.aborted) return []
    diagnostics.end('checking', diagnostics.now.message, { checks: results.flatMap(({ checks }) => checks) })
    const rankOf = (endpoint: Endpoint) => {
      const result = results.find((known) => known.endpoint === endpointText(endpoint))
      return result?.healthy ? 0 : result?.legacy ? 1 : result?.reachable ? 2 : 3
    }
    const isOther = (endpoint: Endpoint) =>
      results.some((known) => known.endpoint === endpointText(endpoint) && known.mismatch)
    return endpoints
      .filter((endpoint) => !isOther(endpoint))
      .sort((one, other) => rankOf(one) - rankOf(other))
      .slice(0, MAX_ADDRESSES)
  }

  #try([endpoint, ...others]: readonly Endpoint[], deadline: number): void {
    if (!endpoint) return
    const left = Math.max(1, deadline - this.#tools.clock.steady())
    const openingMs = others.length > 0 ? OPENING_BEFORE_OTHERS_MS : OPENING_MS
    const connection: HostConnection = new HostConnection(this.scope.child(), {
      tools: this.#tools,
      endpoint,
      code: this.#code,
      fingerprint: this.#show.fingerprint,
      limits: { openingMs: Math.min(openingMs, left), pairingMs: Math.min(PAIRING_MS, left) },
      receive: (message) => this.#receive(connection, message),
      failed: (advice) => {
        this.#error = withHelp(advice)
      },
      closed: (end) => {
        const canTryOthers = !end.answered && others.length > 0 && this.#tools.clock.steady() < deadline
        if (canTryOthers) {
          this.#error = ''
          this.#try(others, deadline)
        } else this.#lost(connection, end)
        this.#tools.changed()
      },
    })
    this.#connection = connection
  }

  /** This computer goes on alone. Where its host was silent, the connection needs a look. */
  takeOver(reason: string): void {
    const { on: wasSilent } = this.#silence
    const connection = this.#leave(reason)
    const check = { stage: 'websocket', ok: false, code: 'TAKEN_OVER', message: reason } as const
    if (wasSilent) connection?.record(check)
  }

  /** This computer goes to sleep. Its operator reads later why it follows no more. */
  sleep(): void {
    this.#leave(ASLEEP)
  }

  /** Lets the host go, as if it were lost, but for another reason. */
  #leave(reason: string): HostConnection | null {
    const connection = this.#connection
    if (!connection || !this.#authenticated) return null
    this.#letGo()
    this.#error = reason
    connection.drop()
    return connection
  }

  #letGo(): void {
    this.#connection = null
    this.#authenticated = false
    this.#ready = false
    this.#stopPings()
    this.#silence.end()
    this.content.connectionLost()
  }

  #lost(connection: HostConnection, { code, reason, explained }: ConnectionEnd): void {
    const wasTaken = this.#authenticated
    this.#letGo()
    if (wasTaken) {
      this.#error = withHelp(LOST)
      const message = `已建立的同步连接关闭 (${code})`
      connection.record({ stage: 'websocket', ok: false, code: 'CONNECTION_LOST', message }, LOST)
    } else if (!explained && this.#error === '') {
      const isBroken = reason === 'PAIRING_SERVICE_FAILED'
      const advice = adviceFor(isBroken ? reason : 'WS_CLOSE')
      // The network is all right.
      this.#error = advice
      connection.record(
        {
          stage: 'pairing',
          ok: false,
          code: isBroken ? reason : `WS_CLOSE_${code}`,
          message: isBroken ? '主机配对进程无法启动或执行' : `主机在配对完成前关闭连接 (${code})`,
        },
        advice,
      )
    }
  }

  /** Whether a message is about the show that this computer follows, as the host has it open now. */
  accepts(project: unknown): project is SyncProject {
    return this.#binding.accepts(project)
  }

  /** The music of the host's show is there, or has to come first. */
  setReady(ready: boolean, fingerprint = this.#show.fingerprint): void {
    this.#ready = ready
    this.#show = { ...this.#show, fingerprint }
    if (ready) this.#silence.hear()
  }

  acknowledgeSettings(revision: number): void {
    if (!isRevision(revision)) throw new Error('同步设置版本无效')
    if (this.#ready && !this.#binding.isSuspended)
      this.#connection?.send({ type: 'settings-applied', revision })
  }

  #receive(connection: HostConnection, message: Readonly<Record<string, unknown>>): void {
    if (message.type === 'ready') this.#receiveReady(connection, message)
    else if (message.type === 'error') this.#receiveRefusal(connection, message)
    else if (this.#authenticated) this.#receiveFromHost(message)
  }

  #receiveFromHost(message: Readonly<Record<string, unknown>>): void {
    switch (message.type) {
      case 'frame':
        this.#receiveFrame(message)
        break
      case 'pong':
        this.#receivePong(message)
        break
      case 'stop-all':
        this.#receiveStopAll(message)
        break
      case 'project-state':
        this.#receiveProject(message)
        break
      case 'project-ready':
        this.#receiveProjectReady(message)
        break
      case 'content-offer':
        this.content.receiveOffer(message)
        break
      case 'ended':
        this.#leave(HOST_ENDED)
    }
  }

  #receiveReady(connection: HostConnection, message: Readonly<Record<string, unknown>>): void {
    if (this.#authenticated) throw new Error('Repeated ready')
    const { project, capabilities, contentPending, contentRevision, globalStopRevision } = message
    const supported = channelCapabilities(capabilities)
    if (!supported.includes('project-binding-v1') || !validProject(project)) {
      this.#error = '主机版本不支持固定演出跟随，请升级主机后重新配对；本机播放不受影响。'
      this.#tools.changed()
      connection.close('PROJECT_BINDING_REQUIRES_UPGRADE')
      return
    }
    const { clock } = this.#tools
    connection.settled()
    this.#binding.begin(project)
    this.#authenticated = true
    this.#ready = contentPending !== true
    this.#hostGoesOn = supported.includes('content-overlap-v1')
    this.content.begin(contentRevision, this.#ready)
    this.#globalStopRevision = isCount(globalStopRevision) ? globalStopRevision : 0
    this.#lastPong = clock.steady()
    this.#silence.hear()
    this.#error = ''
    connection.record({ stage: 'ready', ok: true, code: 'PAIRED', message: '同步连接与配对验证成功' })
    const ping = () => void connection.send({ type: 'ping', t0: clock.steady() })
    ping()
    this.#stopPings = this.scope.add(
      clock.every(PING_MS, () => {
        if (clock.steady() - this.#lastPong > LOST_AFTER_MS) connection.drop()
        else ping()
      }),
    )
  }

  #receiveRefusal(connection: HostConnection, { message }: Readonly<Record<string, unknown>>): void {
    // What follows is the end of the connection, which must not look like a lost one.
    this.#authenticated = false
    this.#ready = false
    const isMismatch = message === 'mismatch'
    this.#error = isMismatch
      ? '原始音乐文件或曲目数量不匹配。请在两机选择同一演出场景，确认原始音乐文件及每首的重复次数一致后重新配对。'
      : '配对失败，请使用主机当前显示的配对码重新配对'
    const code = isMismatch ? 'SHOW_MISMATCH' : 'PAIRING_REJECTED'
    connection.record({ stage: 'pairing', ok: false, code, message: this.#error })
    connection.close()
  }

  #receiveFrame({ project, at, frame }: Readonly<Record<string, unknown>>): void {
    if (!this.#ready || typeof at !== 'number' || !this.accepts(project)) return
    const { clock } = this.#tools
    const { contentRevision, settingsChunk } = (frame ?? {}) as Partial<SyncFrame>
    // Settings don't age: the first ones come before anybody knows the host's clock.
    const age = settingsChunk ? 0 : this.#hostClock.ageOf(at, clock.steady())
    if (age === null || age < FRAME_AGE.from || age > FRAME_AGE.to) return
    if (this.content.revision !== 0 && contentRevision !== this.content.revision) return
    const envelope: Omit<SyncFrameEnvelope, 'generation'> = {
      project,
      frame: frame as SyncFrame,
      ageMs: Math.max(0, age),
      receivedAt: clock.wall(),
      sourceAt: at,
      globalStopRevision: this.#globalStopRevision,
    }
    this.#silence.hear()
    this.#events.frame(envelope)
  }

  #receivePong({ t0, t1, t2 }: Readonly<Record<string, unknown>>): void {
    if (typeof t0 !== 'number' || typeof t1 !== 'number' || typeof t2 !== 'number') return
    this.#lastPong = this.#tools.clock.steady()
    this.#hostClock.take({ t0, t1, t2 }, this.#lastPong)
    // While the host has another show open, nothing else is due.
    if (this.#binding.isSuspended) this.#silence.hear()
    this.#tools.changed()
  }

  #receiveStopAll({ project, revision, fadeSeconds }: Readonly<Record<string, unknown>>): void {
    const stop = { revision: revision as number, fadeSeconds: fadeSeconds as number }
    if (!isGlobalStop(stop)) throw new Error('Invalid global stop')
    if (!this.accepts(project) || stop.revision <= this.#globalStopRevision) return
    this.#globalStopRevision = stop.revision
    this.#events.stopAll({ project, ...stop })
  }

  /** The host has another show open, or this one again. What sounds here goes on. */
  #receiveProject({ project, globalStopRevision }: Readonly<Record<string, unknown>>): void {
    if (!this.#binding.follow(project)) return
    this.#ready = false
    this.content.dropOffer()
    if (isCount(globalStopRevision) && globalStopRevision >= this.#globalStopRevision) {
      this.#globalStopRevision = globalStopRevision
    }
    this.#tools.changed()
  }

  /** The music that is here already is that of the host's show again. */
  #receiveProjectReady({ project, contentRevision, fingerprint }: Readonly<Record<string, unknown>>): void {
    if (!this.accepts(project)) return
    const own = this.#show.fingerprint
    if (fingerprint !== own || !this.content.resume(contentRevision)) {
      // Another version has been opened here since, of which the host had not heard.
      const { revision } = this.content
      this.#connection?.send({ type: 'content-retry', revision, fingerprint: own })
      return
    }
    this.setReady(true)
    this.#tools.changed()
  }
}
