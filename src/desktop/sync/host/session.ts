import { randomInt } from 'node:crypto'
import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'
import { Scope } from '#shared/scope'
import { SUPPORTED_CAPABILITIES } from '#shared/sync/capabilities'
import type { SyncContentSnapshot, SyncSelectionNotice } from '#shared/sync/content'
import type { SyncFrame } from '#shared/sync/frames'
import type { SessionStatus } from '#shared/sync/no-session'
import { isRevision, sameProject, validProject } from '#shared/sync/projects'
import { type GlobalStop, MAX_FOLLOWERS, type SyncProject, type SyncVersion } from '#shared/sync/records'
import { errorCode } from '../../storage/files'
import { OWN_SERVICE } from '../checks/diagnostics'
import { deviceName } from '../discovery/device-name'
import { AttemptBudget } from '../pairing/attempts'
import { withHelp } from '../status'
import type { SyncTools } from '../tools'
import { closeSoon } from '../wire/close-soon'
import type { Incoming } from '../wire/incoming'
import { isGlobalStop } from '../wire/messages'
import { LOST_AFTER_MS } from '../wire/silence'
import { HostContent } from './content'
import type { Introduction } from './pairing'
import { Peer } from './peer'
import { publishFrame } from './publish'
import { receiveStranger } from './reception'
import type { HostServer, Route } from './server'

const SWEEP_MS = 1000
const REFUSALS = new Map([
  ['EADDRINUSE', '同步端口被占用，请关闭其他同步主机后重试'],
  // Windows keeps whole ranges for itself, other ones after each start.
  ['EACCES', '同步端口已被系统保留，请重新启动电脑后重试'],
])

export interface HostRequest {
  readonly port: number
  readonly fingerprint: string
  readonly name: string
  readonly sourceId: unknown
  readonly globalStopRevision: number
}

/** This computer leads others. Whatever it opens ends with it. */
export class HostSession {
  readonly role = 'host'
  readonly scope = new Scope()
  /** For the operator's eyes: it stands in the status and nowhere else. */
  readonly #code = String(randomInt(1_000_000)).padStart(6, '0')
  readonly #attempts: AttemptBudget
  readonly #tools: SyncTools
  readonly #content: HostContent
  readonly #peers = new Map<WebSocket, Peer>()
  #server: HostServer | null = null
  #show: { readonly fingerprint: string; readonly name: string }
  #project: SyncProject
  #globalStopRevision: number
  #error = ''
  /** Followers from which nothing has come for a while. */
  #slow = 0

  private constructor(tools: SyncTools, { fingerprint, name, sourceId, globalStopRevision }: HostRequest) {
    this.#tools = tools
    this.#show = { fingerprint, name }
    this.#project = projectOf({ originId: tools.originId, sourceId, name, revision: 1 })
    this.#globalStopRevision = globalStopRevision
    this.#attempts = new AttemptBudget(tools.clock)
    this.#content = new HostContent(tools, this)
  }

  static async open(tools: SyncTools, request: HostRequest): Promise<HostSession> {
    const session = new HostSession(tools, request)
    try {
      await session.#listen(request.port)
      return session
    } catch (error) {
      await session.end()
      const refusal = REFUSALS.get(errorCode(error) ?? '') ?? '无法开启局域网同步，请检查网络权限'
      throw new Error(refusal, { cause: error })
    }
  }

  async #listen(port: number): Promise<void> {
    const { clock, network, discovery, diagnostics, changed } = this.#tools
    const pairing: Route = {
      refuses: (address) => {
        const isFull = this.#server?.crowded() || this.#peers.size >= MAX_FOLLOWERS
        if (isFull || this.scope.ended) return 503
        return this.#attempts.reserve(address) ? null : 429
      },
      accept: (connection, socket) => {
        const admit = (introduction: Introduction, messages: Incoming) =>
          this.#admit(connection, messages, introduction, socket)
        void receiveStranger(connection, this.scope, this.#code, this.#tools, admit)
      },
    }
    this.#server = await network.listen({
      port,
      deviceId: discovery.id,
      clock,
      route: (path) =>
        path === '/sync-v2'
          ? pairing
          : this.#content.route(path, (connection) => this.#server?.admit(connection)),
      failed: () => {
        this.#error = withHelp('同步连接出现错误，本机播放继续')
        changed()
      },
    })
    this.scope.add(clock.every(SWEEP_MS, () => this.#sweep()))
    const message = '同步服务已监听；可检查本机协议，另一台电脑的入站连通性需从该电脑验证'
    diagnostics.end('idle', message, { target: OWN_SERVICE, listening: true, checks: [] })
  }

  /** Resolves when nobody can reach this session any more. */
  async end(): Promise<void> {
    this.scope.dispose()
    await Promise.all([...this.#peers.values()].map((peer) => peer.dismiss()))
    await this.#server?.close()
  }

  /** Followers hear no goodbye, and take this host for lost. */
  desert(): void {
    for (const peer of this.#peers.values()) peer.drop()
  }

  get port(): number | null {
    return this.#server?.port ?? null
  }

  get project(): SyncProject {
    return this.#project
  }

  /** Those of its followers. */
  get sockets(): Socket[] {
    return [...this.#peers.values()].map(({ socket }) => socket)
  }

  active(): Peer[] {
    return [...this.#peers.values()].filter(({ project }) => sameProject(project, this.#project))
  }

  status(ownAddresses: readonly string[]): SessionStatus {
    const peers = [...this.#peers.values()]
    const active = this.active()
    return {
      project: this.#project,
      globalStopRevision: this.#globalStopRevision,
      authenticated: false,
      content: this.#content.state(),
      contentRevision: this.#content.revision,
      role: 'host',
      connected: peers.length > 0,
      hostSilent: false,
      hostEnded: false,
      peers: peers.map(({ facts }) => facts),
      peersWithoutMusic: active.filter(({ pending }) => pending).length,
      peersPaused: peers.length - active.length,
      versions: versionsOf(peers),
      lostFiles: this.#content.lost,
      addresses: ownAddresses.map((address) => `${address}:${this.port}`),
      code: this.#code,
      name: this.#show.name,
      error: this.#error,
      latencyMs: null,
    }
  }

  publish(frame: SyncFrame): boolean {
    const { projectId, projectRevision } = frame
    const { sourceId, revision } = this.#project
    if (projectId !== undefined && (projectId !== sourceId || projectRevision !== revision)) return false
    const ready = this.active().filter((peer) => peer.takes(frame))
    const audience = { all: [...this.#peers.values()], ready }
    return publishFrame(frame, audience, this.#project, this.#tools.clock.wall)
  }

  publishStopAll(stop: GlobalStop): void {
    if (!isGlobalStop(stop)) throw new Error('Invalid global stop')
    if (stop.revision <= this.#globalStopRevision) return
    this.#globalStopRevision = stop.revision
    const { revision, fadeSeconds } = stop
    for (const peer of this.active()) {
      if (!peer.facts.capabilities.includes('global-stop-v1')) continue
      peer.send({ type: 'stop-all', project: this.#project, revision, fadeSeconds })
    }
  }

  async setContent(content: SyncContentSnapshot | SyncSelectionNotice): Promise<void> {
    const isNotice = 'selectionOnly' in content && content.selectionOnly === true
    this.#selectProject(
      content.sourceId,
      isNotice ? content.name : (content as SyncContentSnapshot).config?.name,
    )
    if (isNotice) return
    const show = await this.#content.set(content as SyncContentSnapshot)
    if (!show) return
    this.#show = show
    this.#tools.discovery.update({ projectName: show.name })
    // The page hears of it by the answer alone: until then it speaks of the version that followers have.
  }

  #selectProject(sourceId: unknown, name: unknown): void {
    const next = projectOf({ ...this.#project, sourceId, name, revision: this.#project.revision + 1 })
    if (sameProject(next, this.#project)) {
      this.#project = { ...next, revision: this.#project.revision }
      return
    }
    this.#project = next
    this.#content.showChanged()
    for (const peer of this.#peers.values()) {
      peer.pending = true
      peer.isLed = false
      peer.send({ type: 'project-state', project: next, globalStopRevision: this.#globalStopRevision })
    }
    this.#tools.changed()
  }

  #admit(connection: WebSocket, messages: Incoming, introduction: Introduction, socket: Socket): void {
    const { clock, diagnostics, changed } = this.#tools
    const { channel, fingerprint, capabilities } = introduction
    const lacksMusic = fingerprint !== this.#show.fingerprint
    if (lacksMusic && !this.#content.canHelp(capabilities)) {
      channel.send({ type: 'error', message: 'mismatch' })
      closeSoon(connection, clock)
      return
    }
    if (this.#peers.size >= MAX_FOLLOWERS) {
      closeSoon(connection, clock)
      return
    }
    const peer = new Peer(connection, clock, introduction, {
      name: deviceName(introduction.name),
      socket,
      project: this.#project,
    })
    peer.pending = lacksMusic
    peer.isLed = !lacksMusic
    this.#peers.set(connection, peer)
    this.#server?.admit(connection)
    connection.on('close', () => {
      this.#peers.delete(connection)
      this.#content.forget(peer)
      if (!this.scope.ended) changed()
    })
    messages.handle((text) => this.#receive(peer, channel.receive(text)))
    const isTold = !lacksMusic && this.#content.fingerprint === fingerprint
    peer.send({
      type: 'ready',
      project: this.#project,
      capabilities: SUPPORTED_CAPABILITIES,
      contentPending: lacksMusic,
      contentRevision: isTold ? this.#content.revision : 0,
      globalStopRevision: this.#globalStopRevision,
    })
    this.#content.welcome(peer)
    const message = '同步连接与配对验证成功'
    diagnostics.record({
      endpoint: OWN_SERVICE,
      stage: 'ready',
      ok: true,
      code: 'PAIRED',
      message,
      durationMs: 0,
    })
  }

  #receive(peer: Peer, message: Readonly<Record<string, unknown>>): void {
    const isActive = sameProject(peer.project, this.#project)
    switch (message.type) {
      case 'ping': {
        const { clock, changed } = this.#tools
        if (typeof message.t0 !== 'number') return
        const { isSlow: wasSlow } = peer
        peer.lastPing = clock.steady()
        const t1 = clock.wall()
        peer.send({ type: 'pong', t0: message.t0, t1, t2: clock.wall() })
        // What it has missed, the page sends again.
        if (wasSlow) changed()
        return
      }
      case 'settings-applied': {
        const { revision } = message
        if (!isRevision(revision)) throw new Error('Invalid settings revision')
        if (!isActive || revision <= peer.settings || revision > peer.settingsSent) return
        peer.settings = revision
        this.#tools.changed()
        return
      }
      case 'content-applied':
        this.#content.applied(peer, message)
        return
      case 'content-retry':
        if (isActive) this.#content.retry(peer, message)
    }
  }

  #sweep(): void {
    const now = this.#tools.clock.steady()
    const peers = [...this.#peers.values()]
    for (const peer of peers) if (now - peer.lastPing > LOST_AFTER_MS) peer.drop()
    const slow = peers.filter(({ isSlow }) => isSlow).length
    if (slow === this.#slow) return
    this.#slow = slow
    this.#tools.changed()
  }
}

function versionsOf(peers: readonly Peer[]): SyncVersion[] {
  const known = new Set(
    peers.flatMap(({ held, fetched }) => [held, ...fetched].map(({ revision }) => revision)),
  )
  return [...known].map((contentRevision) => {
    const followers = peers.filter(({ isLed, held }) => isLed && held.revision === contentRevision)
    const settings = followers.filter(({ isSlow }) => !isSlow).map((peer) => peer.settings)
    const settingsRevision = settings.length > 0 ? Math.min(...settings) : 0
    return { contentRevision, followers: followers.length, settingsRevision }
  })
}

function projectOf(value: Record<keyof SyncProject, unknown>): SyncProject {
  if (!validProject(value)) throw new Error('同步演出标识无效')
  return { originId: value.originId, sourceId: value.sourceId, name: value.name, revision: value.revision }
}
