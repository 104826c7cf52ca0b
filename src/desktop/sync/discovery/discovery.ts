import { randomBytes } from 'node:crypto'
import { createSocket, type Socket } from 'node:dgram'
import { promisify } from 'node:util'
import { Scope } from '#shared/scope'
import { SYNC_PORT, type SyncDiscovery } from '#shared/sync/records'
import type { SyncClock } from '../clock'
import { isPort, lanHost } from '../wire/addresses'
import { RateWindow } from '../wire/rate-window'
import { deviceName } from './device-name'
import { Devices } from './devices'
import { broadcastFor, type InterfaceReader, type NetworkEntry, networkEntries } from './networks'
import {
  type Announcement,
  encodePacket,
  MAX_PACKET_BYTES,
  MAX_PROJECT_NAME,
  type Packet,
  readPacket,
} from './packets'

const DISCOVERY_PORT = 18_950
const MULTICAST_GROUP = '239.255.189.49'
const INTERVAL_MS = 3000
const QUERY_SPACING_MS = 1000
const GATHERING_MS = 150
const PACKETS_A_SECOND = 128
const PACKETS_OF_ONE = 24

export interface DiscoveryOptions {
  clock: SyncClock
  readInterfaces: InterfaceReader
  platform: NodeJS.Platform
  name?: string | undefined
  port?: number | undefined
  createSocket?: (() => Socket) | undefined
  /** The list, or what is wrong, may be another one. */
  changed(): void
}

/**
 * Lets computers in one network see each other. What they say is a hint for the operator: it opens nothing,
 * and only the pairing decides who belongs together.
 */
export class ProSyncDiscovery {
  /** This computer, until the program ends. */
  readonly id = randomBytes(16).toString('hex')
  readonly #options: DiscoveryOptions
  readonly #devices: Devices
  #announcement: Announcement
  #running: Search | null = null
  #error = ''

  constructor(options: DiscoveryOptions) {
    this.#options = options
    this.#devices = new Devices(options.clock)
    this.#announcement = { name: deviceName(options.name), role: 'off', port: SYNC_PORT, projectName: '' }
  }

  get name(): string {
    return this.#announcement.name
  }

  get enabled(): boolean {
    return this.#running !== null
  }

  status(): SyncDiscovery {
    return {
      enabled: this.enabled,
      deviceId: this.id,
      deviceName: this.name,
      devices: this.#devices.list(),
      error: this.#error,
    }
  }

  update(patch: Partial<Announcement>): void {
    const next = { ...this.#announcement, ...patch }
    this.#announcement = {
      name: deviceName(next.name),
      role: next.role,
      port: isPort(next.port) ? next.port : this.#announcement.port,
      projectName: next.projectName.slice(0, MAX_PROJECT_NAME),
    }
    this.#running?.say('hello')
  }

  async start(): Promise<void> {
    if (this.#running?.listening) return this.refresh()
    await this.stop()
    const { changed } = this.#options
    const search: Search = new Search(this.#options, {
      id: this.id,
      devices: this.#devices,
      announcement: () => this.#announcement,
      failed: () => {
        if (search !== this.#running) return
        this.#error = '局域网发现不可用，可手动输入主机地址'
        changed()
      },
    })
    this.#running = search
    await search.open()
    if (search === this.#running) changed()
  }

  /** Asks who is there, now. */
  refresh(): void {
    this.#running?.refresh(true)
  }

  /** Says goodbye, so that nobody shows this computer any longer. */
  async stop(): Promise<void> {
    const search = this.#running
    if (!search) return
    this.#running = null
    this.#error = ''
    await search.close()
    this.#devices.clear()
    this.#options.changed()
  }
}

interface Speaker {
  readonly id: string
  readonly devices: Devices
  announcement(): Announcement
  failed(): void
}

/** The time between switching the search on and off. */
class Search {
  listening = false
  readonly #options: DiscoveryOptions
  readonly #speaker: Speaker
  readonly #scope = new Scope()
  readonly #socket: Socket
  readonly #memberships = new Set<string>()
  readonly #packets: RateWindow
  readonly #packetsOf = new Map<string, RateWindow>()
  #entries: readonly NetworkEntry[] = []
  #lastRefresh = Number.NEGATIVE_INFINITY
  #lastAnswer = Number.NEGATIVE_INFINITY
  #gathering = false
  /** What is still to be said. Saying it twice in a row would tell nobody anything. */
  readonly #waiting = new Set<Packet['type']>()
  #speaking: Promise<void> | null = null

  constructor(options: DiscoveryOptions, speaker: Speaker) {
    this.#options = options
    this.#speaker = speaker
    this.#packets = new RateWindow(options.clock, PACKETS_A_SECOND)
    this.#socket = options.createSocket?.() ?? createSocket({ type: 'udp4', reuseAddr: true })
    this.#socket.on('error', () => speaker.failed())
    this.#socket.on('message', (bytes, { address }) => this.#receive(bytes, address))
  }

  get #port(): number {
    return this.#options.port ?? DISCOVERY_PORT
  }

  async open(): Promise<void> {
    const socket = this.#socket
    const isBound = await new Promise<boolean>((resolve) => {
      socket.once('error', () => resolve(false))
      socket.bind(this.#port, '0.0.0.0', () => resolve(true))
    })
    if (!isBound || this.#scope.ended) return
    this.listening = true
    socket.setBroadcast(true)
    // Announcements never leave the local network.
    socket.setMulticastTTL(1)
    socket.setMulticastLoopback(true)
    this.refresh(true)
    this.#scope.add(this.#options.clock.every(INTERVAL_MS, () => this.refresh(false)))
  }

  async close(): Promise<void> {
    this.#scope.dispose()
    if (this.listening) {
      this.#waiting.clear()
      await this.say('bye')
    }
    this.listening = false
    await new Promise<void>((resolve) => {
      try {
        this.#socket.close(resolve)
      } catch {
        resolve()
      }
    })
  }

  refresh(asks: boolean): void {
    const { clock, readInterfaces, platform, changed } = this.#options
    const now = clock.steady()
    if (!this.listening || (asks && now - this.#lastRefresh < QUERY_SPACING_MS)) return
    this.#lastRefresh = now
    const entries = networkEntries(readInterfaces, platform)
    this.#join(entries.map(({ address }) => address))
    const isOther = JSON.stringify(entries) !== JSON.stringify(this.#entries)
    this.#entries = entries
    const hasExpired = this.#speaker.devices.expire()
    void this.say('hello')
    if (asks) void this.say('query')
    if (hasExpired || isOther) changed()
  }

  #join(addresses: readonly string[]): void {
    for (const address of [...this.#memberships, ...addresses]) {
      const isWanted = addresses.includes(address)
      if (isWanted === this.#memberships.has(address)) continue
      try {
        if (isWanted) this.#socket.addMembership(MULTICAST_GROUP, address)
        else this.#socket.dropMembership(MULTICAST_GROUP, address)
        if (isWanted) this.#memberships.add(address)
      } catch {
        // The network comes or goes at this moment: the next refresh tries again.
      }
      if (!isWanted) this.#memberships.delete(address)
    }
  }

  /** Resolves once all has left that is to be said. */
  say(type: Packet['type']): Promise<void> {
    this.#waiting.add(type)
    this.#speaking ??= this.#speak()
    return this.#speaking
  }

  async #speak(): Promise<void> {
    await null
    for (const type of this.#waiting) {
      this.#waiting.delete(type)
      const { id, announcement } = this.#speaker
      const bytes = encodePacket(type === 'query' ? { type, id } : { type, id, ...announcement() })
      if (bytes.length > MAX_PACKET_BYTES) continue
      for (const entry of this.#entries) await this.#sendTo(entry, bytes)
    }
    this.#speaking = null
  }

  /** A send reads the chosen network only once it leaves, so each has to have left before the next choice. */
  async #sendTo(entry: NetworkEntry, bytes: Buffer): Promise<void> {
    const send = promisify<Buffer, number, string>(this.#socket.send.bind(this.#socket))
    const broadcast = broadcastFor(entry)
    try {
      this.#socket.setMulticastInterface(entry.address)
      await send(bytes, this.#port, MULTICAST_GROUP)
    } catch {
      // This network can't take it now.
    }
    if (broadcast) await send(bytes, this.#port, broadcast).catch(() => {})
  }

  #receive(bytes: Buffer, address: string): void {
    const { clock, changed } = this.#options
    const { id, devices } = this.#speaker
    if (this.#scope.ended || bytes.length > MAX_PACKET_BYTES || !lanHost(address)) return
    if (!this.#rateOf(address).pass() || !this.#packets.pass()) return
    const packet = readPacket(bytes)
    if (!packet || packet.id === id) return
    if (packet.type === 'query') {
      if (clock.steady() - this.#lastAnswer < QUERY_SPACING_MS) return
      this.#lastAnswer = clock.steady()
      return void this.say('hello')
    }
    const isOther =
      packet.type === 'bye' ? devices.leave(packet.id, address) : devices.hear(packet.id, address, packet)
    if (!isOther || this.#gathering) return
    this.#gathering = true
    this.#scope.add(
      clock.after(GATHERING_MS, () => {
        this.#gathering = false
        changed()
      }),
    )
  }

  #rateOf(address: string): RateWindow {
    // Whoever floods the network under ever new addresses must not fill the memory.
    if (this.#packetsOf.size > PACKETS_A_SECOND) this.#packetsOf.clear()
    const known = this.#packetsOf.get(address)
    if (known) return known
    const rate = new RateWindow(this.#options.clock, PACKETS_OF_ONE)
    this.#packetsOf.set(address, rate)
    return rate
  }
}
