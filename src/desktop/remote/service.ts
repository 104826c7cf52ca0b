import { createServer } from 'node:http'
import type { RemoteStatus } from '#shared/remote/records'
import { thrownText } from '#shared/text/failure-text'
import { hasAddress, type NetworkOptions, ProRemoteNetwork } from '../lan/addresses/network'
import type { OpenServer } from '../lan/server'
import { SerialQueue } from '../storage/serial-queue'
import { Activity } from './activity'
import { type CommandContext, Commands, type Power } from './commands'
import type { RemoteCredentials } from './credentials'
import type { HandOver } from './hand-over'
import type { Pages } from './http/pages'
import { type PhoneDesk, phoneApi } from './http/phone-api'
import { createSecret, monitorToken } from './keys'
import { openPhonePort } from './open-port'
import { Published } from './published'
import { RelayClient } from './relay/client'

const CONNECTED_FOR_MS = 5000
const WATCHING_FOR_MS = 3000
const INTERACTING_FOR_MS = 2000

const NO_SERVICE = '此版本未设置互联网遥控服务。'

export interface ProRemoteOptions {
  readPages(): Promise<Pages>
  saveCredentials(credentials: RemoteCredentials): Promise<void>
  onAction: HandOver['send']
  /** A phone moves the volume or follows lyrics: it needs news more often. */
  onInteraction(active: boolean): void
  onMonitorInterest(active: boolean): void
  /** The maker's service, through which phones come from anywhere; null where there is none. */
  service: string | null
  network?: NetworkOptions
  now?: () => number
}

/** What there is only while phones are let in. */
interface Entrance {
  readonly server: OpenServer
  readonly network: ProRemoteNetwork
  /** The best one first. */
  origins: readonly string[]
  lastPhoneAt: number
}

/**
 * Lets phones steer the show and watch the stage, over the local network and through the relay. It keeps the keys
 * and knows when it is open; what phones ask is answered in `http`, what they command runs through `commands`.
 */
export class ProRemote {
  /** Starts and stops, one after the other. A link that is being revoked is revoked on the disk before it is idle. */
  readonly lifecycle = new SerialQueue()
  readonly #options: ProRemoteOptions
  readonly #now: () => number
  readonly #published: Published
  readonly #commands: Commands
  readonly #interaction: Activity
  readonly #monitorInterest: Activity
  #credentials: RemoteCredentials | null = null
  #entrance: Entrance | null = null
  #relay: RelayClient | null = null
  /** Why there is no relay though it was asked for. */
  #relayFailure = ''

  constructor(options: ProRemoteOptions) {
    this.#options = options
    this.#now = options.now ?? Date.now
    this.#published = new Published(this.#now)
    this.#commands = new Commands({ published: this.#published, now: this.#now, onAction: options.onAction })
    this.#interaction = new Activity(INTERACTING_FOR_MS, options.onInteraction)
    this.#monitorInterest = new Activity(WATCHING_FOR_MS, options.onMonitorInterest)
  }

  /** Brings back the links of an earlier run. */
  restore(credentials: RemoteCredentials | null): void {
    this.#credentials = credentials
  }

  start({ internet = false, renew = false } = {}): Promise<RemoteStatus> {
    return this.lifecycle.run(async () => {
      if (this.#entrance) await this.#renewKeys(this.#entrance, internet, renew)
      else await this.#open(internet, renew)
      if (internet) this.#joinRelay()
      return this.status()
    })
  }

  stop(): Promise<RemoteStatus> {
    return this.lifecycle.run(async () => {
      await this.end()
      return this.status()
    })
  }

  /** Ends it at once, whatever is under way. The links stay valid for the next start. */
  async end(): Promise<void> {
    const entrance = this.#entrance
    this.#entrance = null
    entrance?.network.stop()
    this.#relay?.stop()
    this.#relay = null
    this.#relayFailure = ''
    this.#forgetPhones()
    await entrance?.server.close()
  }

  status(): RemoteStatus {
    const entrance = this.#entrance
    entrance?.network.refresh()
    const relay = this.#relay
    const failure = this.#options.service === null ? NO_SERVICE : this.#relayFailure
    const links = (page: string, power: Power) => {
      const key = `${page}#token=${entrance ? this.#token(power) : ''}`
      return {
        lan: (entrance?.origins ?? []).map((origin) => `${origin}/${key}`),
        public: relay?.room ? relay.room + key : '',
      }
    }
    const remote = links('', 'control')
    const display = links('monitor.html', 'monitor')
    return {
      monitorLanUrls: display.lan,
      monitorPublicUrl: relay?.showsDisplays ? display.public : '',
      running: entrance !== null,
      lanUrls: remote.lan,
      publicUrl: remote.public,
      internetStatus: relay?.status ?? (failure ? 'error' : 'off'),
      error: relay?.error ?? failure,
      lanClientConnected:
        entrance !== null && Math.abs(this.#now() - entrance.lastPhoneAt) < CONNECTED_FOR_MS,
    }
  }

  /** Works while it is stopped too: the first phone finds everything. */
  publishState(state: unknown): { ok: true } {
    this.#published.takeState(state)
    this.#relay?.publish()
    return { ok: true }
  }

  publishMonitor(frame: unknown): { ok: boolean } {
    if (!this.#entrance) return { ok: false }
    this.#published.takeFrame(frame)
    this.#relay?.publishMonitor()
    return { ok: true }
  }

  /** A page that was loaded anew hears again what phones do. */
  repeatActivity(): void {
    this.#interaction.repeat()
    this.#monitorInterest.repeat()
  }

  #token(power: Power): string {
    const token = this.#credentials?.token ?? ''
    return power === 'control' ? token : monitorToken(token)
  }

  /** The keys that a start needs. Without `renew` only missing ones are new. */
  #keysFor(internet: boolean, renew: boolean): Omit<RemoteCredentials, 'port'> {
    const held = this.#credentials
    const relaySecret = held?.relaySecret ?? (internet ? createSecret() : undefined)
    return { token: (!renew && held?.token) || createSecret(), ...(relaySecret && { relaySecret }) }
  }

  /** On the disk first: what fails there leaves the old links as they are. */
  async #adopt(credentials: RemoteCredentials): Promise<void> {
    const held = this.#credentials
    const isSame =
      held?.token === credentials.token &&
      held.port === credentials.port &&
      held.relaySecret === credentials.relaySecret
    if (isSame) return
    await this.#options.saveCredentials(credentials)
    this.#credentials = credentials
  }

  async #renewKeys({ server }: Entrance, internet: boolean, renew: boolean): Promise<void> {
    await this.#adopt({ ...this.#keysFor(internet, renew), port: server.port })
    if (!renew) return
    this.#forgetPhones()
    this.#relay?.rotate()
  }

  async #open(internet: boolean, renew: boolean): Promise<void> {
    const pages = await this.#options.readPages()
    const limits = { requestTimeout: 10_000, headersTimeout: 10_000, keepAliveTimeout: 1500 }
    const http = createServer({ ...limits, connectionsCheckingInterval: 2000 })
    http.maxHeadersCount = 30
    let entrance: Entrance | null = null
    const ifOpen = () => (this.#entrance === entrance ? entrance : null)
    http.on('request', phoneApi(this.#deskFor(pages, ifOpen)))
    const server = await openPhonePort(http, this.#credentials?.port ?? null)
    try {
      await this.#adopt({ ...this.#keysFor(internet, renew), port: server.port })
    } catch (error) {
      await server.close()
      throw error
    }
    const network = new ProRemoteNetwork({
      ...this.#options.network,
      onChange: (addresses) => {
        if (entrance) entrance.origins = addresses.map((address) => `http://${address}:${server.port}`)
      },
    })
    entrance = { server, network, origins: [], lastPhoneAt: Number.NEGATIVE_INFINITY }
    this.#entrance = entrance
    network.start()
  }

  #deskFor(pages: Pages, entrance: () => Entrance | null): PhoneDesk {
    return {
      pages,
      published: this.#published,
      now: this.#now,
      origins: () => {
        const open = entrance()
        open?.network.refresh()
        return open ? [`http://127.0.0.1:${open.server.port}`, ...open.origins] : []
      },
      token: (power) => this.#token(power),
      execute: (command, power) => this.#execute(command, power),
      onWatching: () => this.#monitorInterest.renew(),
      onPolling: ({ isElsewhere, closely }) => {
        const open = entrance()
        if (open && isElsewhere) open.lastPhoneAt = this.#now()
        if (closely) this.#interaction.renew()
      },
    }
  }

  /** Whatever road a command came by, it holds only for this entrance and this link. */
  #execute(command: unknown, power: Power, road?: CommandContext) {
    const entrance = this.#entrance
    const token = this.#credentials?.token
    return this.#commands.execute(command, power, {
      ...(road && { expiresAt: road.expiresAt }),
      isCurrent: () =>
        entrance !== null &&
        this.#entrance === entrance &&
        this.#credentials?.token === token &&
        (road?.isCurrent() ?? true),
    })
  }

  #forgetPhones(): void {
    if (this.#entrance) this.#entrance.lastPhoneAt = Number.NEGATIVE_INFINITY
    this.#commands.clear()
    this.#interaction.end()
    this.#monitorInterest.end()
    this.#published.dropFrame()
  }

  /** The local network works without it: a relay that can't be had is told, and keeps nothing from starting. */
  #joinRelay(): void {
    if (this.#relay && this.#relay.status !== 'error') return
    this.#relay?.stop()
    this.#relay = null
    this.#relayFailure = ''
    const { service } = this.#options
    if (service === null) return
    try {
      this.#relay = new RelayClient(service, {
        published: this.#published,
        roomSecret: this.#credentials?.relaySecret ?? '',
        now: this.#now,
        hasAddress: (address) => hasAddress(address, this.#options.network?.readInterfaces),
        token: (power) => this.#token(power),
        execute: (command, power, road) => this.#execute(command, power, road),
        onWatching: () => this.#monitorInterest.renew(),
        onPollingClosely: () => this.#interaction.renew(),
      })
    } catch (error) {
      this.#relayFailure = thrownText(error)
    }
  }
}
