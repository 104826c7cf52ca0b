import { networkInterfaces } from 'node:os'
import type { SyncContentSnapshot, SyncReceivedContent, SyncSelectionNotice } from '#shared/sync/content'
import type { SyncFrame, SyncFrameEnvelope } from '#shared/sync/frames'
import { NO_SESSION } from '#shared/sync/no-session'
import { isCount, isFingerprint } from '#shared/sync/projects'
import {
  type GlobalStop,
  SYNC_PORT,
  type SyncDevice,
  type SyncStart,
  type SyncStatus,
  type SyncStopAll,
} from '#shared/sync/records'
import { ProRemoteNetwork } from '../lan/addresses/network'
import { SerialQueue } from '../storage/serial-queue'
import { Diagnostics, OWN_SERVICE } from './checks/diagnostics'
import { type FirewallRoute, firewallRoute } from './checks/firewall-route'
import { checkWay } from './checks/lan-check'
import { type SyncClock, systemClock } from './clock'
import type { SyncContentMedia } from './content/media'
import { deviceName } from './discovery/device-name'
import { type DiscoveryOptions, ProSyncDiscovery } from './discovery/discovery'
import { type InterfaceReader, networkEntries } from './discovery/networks'
import { FollowerSession } from './follower/session'
import { addressesFor, wayTo } from './follower/way'
import { HostSession } from './host/session'
import { type SyncNetwork, systemNetwork } from './network'
import type { Pairing } from './pairing/pairing-worker'
import type { SyncPreferences } from './preferences'
import type { SyncTools } from './tools'
import { lanHost } from './wire/addresses'

/** How old a frame may be when the page asks for it. */
const FRAME_LIFE_MS = 750

/** What the service hands to the page. */
export interface SyncEvents {
  status(status: SyncStatus): void
  frame(frame: SyncFrameEnvelope): void
  content(generation: number, content: SyncReceivedContent): void
  stopAll(generation: number, stop: SyncStopAll): void
}

export interface SyncOptions {
  preferences: Pick<SyncPreferences, 'originId' | 'deviceName' | 'rename'>
  media: SyncContentMedia
  createPairing(): Pairing
  events: SyncEvents
  platform: NodeJS.Platform
  clock?: SyncClock
  network?: SyncNetwork
  port?: number
  readInterfaces?: InterfaceReader
  discovery?: Pick<DiscoveryOptions, 'port' | 'createSocket'>
}

type Session = HostSession | FollowerSession

/** Joins this computer with others in its network: it leads some of them, follows one, or does neither. */
export class ProSync {
  readonly discovery: ProSyncDiscovery
  readonly #options: SyncOptions
  readonly #clock: SyncClock
  readonly #readInterfaces: InterfaceReader
  readonly #tools: SyncTools
  readonly #diagnostics: Diagnostics
  readonly #network: ProRemoteNetwork
  /** Switching, starting and stopping follow each other. */
  readonly #operations = new SerialQueue()
  #session: Session | null = null
  /** Counts sessions, for what is on its way to the page when one ends. */
  #generation = 0
  #starting = new AbortController()
  #checking = new AbortController()
  /** Of this computer, the best first. */
  #addresses: readonly string[] = []
  #disposed = false

  constructor(options: SyncOptions) {
    const { clock = systemClock, readInterfaces = networkInterfaces, platform, preferences, media } = options
    const changed = () => this.#changed()
    this.#options = options
    this.#clock = clock
    this.#readInterfaces = readInterfaces
    this.#diagnostics = new Diagnostics(clock, changed)
    this.discovery = new ProSyncDiscovery({ ...options.discovery, clock, readInterfaces, platform, changed })
    this.#network = new ProRemoteNetwork({
      readInterfaces,
      platform,
      now: () => clock.steady(),
      onChange: (ranked) => this.#rank(ranked),
    })
    this.#tools = {
      clock,
      network: options.network ?? systemNetwork,
      get originId() {
        return preferences.originId
      },
      media,
      diagnostics: this.#diagnostics,
      discovery: this.discovery,
      createPairing: options.createPairing,
      changed,
    }
  }

  status(): SyncStatus {
    const session = this.#session
    return {
      ...(session ? session.status(this.#addresses) : NO_SESSION),
      discovery: this.discovery.status(),
      diagnostics: this.#diagnostics.now,
    }
  }

  get active(): boolean {
    return this.#session !== null
  }

  /** Takes the stored name; others see it once the search is on. */
  takeName(): void {
    this.discovery.update({ name: this.#options.preferences.deviceName ?? deviceName() })
  }

  configure({ enabled, deviceName: name }: { enabled?: boolean; deviceName?: string }): Promise<SyncStatus> {
    if (enabled === false) this.#cancel()
    return this.#operations.run(async () => {
      // The page may go after everything else, and asks for what has happened.
      if (enabled !== false) this.#assertOpen()
      if (name !== undefined) await this.#rename(name)
      if (enabled === false) {
        await this.#end()
        await this.discovery.stop()
        this.#network.stop()
      } else if (enabled === true) {
        this.#network.start()
        await this.discovery.start()
      }
      return this.#changed()
    })
  }

  refreshDiscovery(): SyncStatus {
    this.discovery.refresh()
    this.#network.refresh()
    return this.status()
  }

  /** The newest start wins, whatever an earlier one is waiting for. */
  start(request: SyncStart): Promise<SyncStatus> {
    this.#starting.abort()
    this.#starting = new AbortController()
    const { signal } = this.#starting
    return this.#operations.run(() => this.#start(request, signal))
  }

  stop(): Promise<SyncStatus> {
    this.#cancel()
    return this.#operations.run(async () => {
      await this.#end()
      return this.#changed()
    })
  }

  dispose(): Promise<void> {
    this.#cancel()
    return this.#operations.run(async () => {
      await this.#end()
      await this.discovery.stop()
      this.#network.stop()
      this.#disposed = true
    })
  }

  /** Tries the way to a host, or whether this computer answers as one. */
  async checkLan({ host, deviceId }: { host?: string; deviceId?: string }): Promise<SyncStatus> {
    const session = this.#session
    const target = host ?? (session?.role === 'follower' ? session.target.host : undefined)
    const expected =
      deviceId ?? (host === undefined && session?.role === 'follower' ? session.target.deviceId : undefined)
    const isHost = session?.role === 'host'
    const endpoints = isHost
      ? [{ host: '127.0.0.1', port: session.port ?? SYNC_PORT }]
      : target === undefined
        ? []
        : addressesFor(this.#devices, target, expected)
    this.#checking.abort()
    this.#checking = new AbortController()
    await checkWay({
      endpoints,
      expectedId: isHost ? this.discovery.id : expected,
      target: isHost ? OWN_SERVICE : (target ?? ''),
      isHost,
      signal: this.#checking.signal,
      clock: this.#clock,
      diagnostics: this.#diagnostics,
      changed: () => this.#changed(),
    })
    return this.status()
  }

  publish(frame: SyncFrame): boolean {
    return this.#session?.role === 'host' && this.#session.publish(frame)
  }

  publishStopAll(stop: GlobalStop): void {
    if (this.#session?.role === 'host') this.#session.publishStopAll(stop)
  }

  async setContent(content: SyncContentSnapshot | SyncSelectionNotice): Promise<SyncStatus> {
    if (this.#session?.role === 'host') await this.#session.setContent(content)
    return this.status()
  }

  async acceptContent(): Promise<SyncStatus> {
    await this.#follower?.content.accept()
    return this.status()
  }

  /** Music that is on its way would hold up the end of the program. */
  interruptContent(): void {
    this.#follower?.content.interrupt()
  }

  contentApplied(applied: { revision: number; fingerprint: string; error?: boolean }): SyncStatus {
    this.#follower?.content.applied(applied)
    return this.status()
  }

  /** A follower goes on without its host; its operator reads why. */
  takeOver(reason: string): SyncStatus {
    this.#follower?.takeOver(reason)
    return this.#changed()
  }

  /** A computer that sleeps neither leads nor follows, and must not come back in the middle of a show. */
  sleep(): void {
    if (this.#follower?.authenticated) this.#follower.sleep()
    else {
      this.desert()
      void this.stop()
    }
  }

  /** Before an end that nobody wanted: whoever follows this computer has to know that something is wrong. */
  desert(): void {
    if (this.#session?.role === 'host') this.#session.desert()
  }

  acknowledgeSettings(revision: number): void {
    this.#follower?.acknowledgeSettings(revision)
  }

  /** Whether the page may still act on a frame that it was sent. */
  claimFrame(generation: number, receivedAt: number | null, globalStopRevision?: number): boolean {
    const follower = this.#claiming(generation)
    const age = receivedAt === null ? 0 : this.#clock.wall() - receivedAt
    const isCurrent = [undefined, follower?.globalStopRevision].includes(globalStopRevision)
    return !!follower?.ready && isCurrent && age >= 0 && age < FRAME_LIFE_MS
  }

  claimContent(generation: number, revision: number, fingerprint: string): boolean {
    const follower = this.#claiming(generation)
    return !!follower?.authenticated && follower.content.isApplying(revision, fingerprint)
  }

  claimStopAll(generation: number, revision: number): boolean {
    const follower = this.#claiming(generation)
    return !!follower?.authenticated && follower.globalStopRevision === revision
  }

  /** Over which of this computer's networks the session runs now. */
  lanFirewallRoute(): FirewallRoute | null {
    return firewallRoute(this.#session?.sockets ?? [])
  }

  get #devices(): readonly SyncDevice[] {
    return this.discovery.status().devices
  }

  get #follower(): FollowerSession | null {
    return this.#session?.role === 'follower' ? this.#session : null
  }

  #claiming(generation: number): FollowerSession | null {
    return generation === this.#generation ? this.#follower : null
  }

  #assertOpen(): void {
    if (this.#disposed) throw new Error('同步服务已关闭')
  }

  #changed(): SyncStatus {
    const status = this.status()
    if (!this.#disposed) this.#options.events.status(status)
    return status
  }

  #cancel(): void {
    this.#starting.abort()
    this.#checking.abort()
  }

  async #rename(name: string): Promise<void> {
    // biome-ignore lint/suspicious/noControlCharactersInRegex: no name may hold them
    if (typeof name !== 'string' || name.length > 80 || /[\u0000-\u001f\u007f]/.test(name)) {
      throw new Error('电脑名称无效')
    }
    const cleaned = deviceName(name)
    await this.#options.preferences.rename(cleaned)
    this.discovery.update({ name: cleaned })
  }

  async #start(request: SyncStart, signal: AbortSignal): Promise<SyncStatus> {
    if (signal.aborted) return this.status()
    this.#assertOpen()
    const { role, fingerprint, name, sourceId } = request
    if (role !== 'host' && role !== 'follower') throw new Error('请选择主机或跟随机')
    if (!isFingerprint(fingerprint) || typeof name !== 'string' || name.length > 200) {
      throw new Error('请先选择已完成检查的演出')
    }
    const globalStopRevision = isCount(request.globalStopRevision) ? request.globalStopRevision : 0
    const show = { fingerprint, name, globalStopRevision }
    const way = role === 'follower' ? wayTo(this.#devices, request) : null
    await this.#end()
    if (signal.aborted) return this.#changed()

    this.#network.start()
    if (way) {
      const generation = this.#generation
      const { frame, content, stopAll } = this.#options.events
      const session = new FollowerSession(
        this.#tools,
        {
          frame: (envelope) => frame({ ...envelope, generation }),
          content: (received) => content(generation, received),
          stopAll: (stop) => stopAll(generation, stop),
        },
        { ...show, target: way.target, code: way.code },
      )
      this.#session = session
      await session.connect(way.endpoints, signal)
    } else {
      const { port = SYNC_PORT } = this.#options
      try {
        this.#session = await HostSession.open(this.#tools, { ...show, sourceId, port })
      } catch (error) {
        await this.#end()
        this.#changed()
        throw error
      }
    }
    this.discovery.update({ role, port: this.port, projectName: name })
    return this.#changed()
  }

  /** At which this computer is reached as a host, or would be. */
  get port(): number {
    const own = this.#session?.role === 'host' ? this.#session.port : null
    return own ?? this.#options.port ?? SYNC_PORT
  }

  /** Ends the session with all that it has opened. */
  async #end(): Promise<void> {
    this.#checking.abort()
    const session = this.#session
    this.#session = null
    this.#generation += 1
    await session?.end()
    this.#diagnostics.reset()
    this.discovery.update({ role: 'off', port: this.port, projectName: '' })
    if (!this.discovery.enabled) this.#network.stop()
  }

  /** The ranking knows nothing of networks without a router, by which two computers can be joined as well. */
  #rank(ranked: readonly string[]): void {
    const direct = networkEntries(this.#readInterfaces, this.#options.platform)
      .map(({ address }) => address)
      .filter((address) => !ranked.includes(address) && address.startsWith('169.254.'))
    this.#addresses = [...ranked.filter(lanHost), ...direct]
    this.#changed()
  }
}
