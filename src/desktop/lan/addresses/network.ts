import { networkInterfaces } from 'node:os'
import { type InterfaceEntry, type InterfaceListing, readIPv4Interfaces } from './interfaces'
import { NO_ROUTE_ORDER, type RouteOrder, rankAddresses } from './rank-addresses'
import { systemRouteOrder } from './route-order/system'

const READ_EVERY_MS = 1500
const PROBE_EVERY_MS = 30_000
/** A network that changes is asked for its routes no more often than this. */
const PROBE_PAUSE_MS = 5000

export interface NetworkOptions {
  /** Gets the addresses of this computer, the best one first, whenever they are others than before. */
  onChange?(addresses: string[]): void
  readInterfaces?(): InterfaceListing
  /** Takes the place of the system's listing. */
  readEntries?(): readonly InterfaceEntry[]
  platform?: NodeJS.Platform
  /** Asks the system for its routes, where it can tell them. */
  probeOrder?: ((signal: AbortSignal) => Promise<RouteOrder>) | undefined
  now?(): number
}

/** Whether this computer has an address at the moment. */
export const hasAddress = (
  wanted: string,
  readInterfaces: () => InterfaceListing = networkInterfaces,
): boolean =>
  Object.values(readInterfaces()).some((entries) => entries?.some(({ address }) => address === wanted))

/**
 * Knows at which addresses other devices reach this computer. Each service keeps one of its own and starts it with
 * its server. It only reads what the system knows, and sends nothing.
 */
export class ProRemoteNetwork {
  readonly #options: NetworkOptions
  readonly #now: () => number
  #timer: NodeJS.Timeout | undefined
  #entries: readonly InterfaceEntry[] = []
  #route = NO_ROUTE_ORDER
  /** What was read and what was told last, as texts to compare. */
  #read: string | undefined
  #told: string | undefined
  #lastRead = Number.NEGATIVE_INFINITY
  #lastProbe = Number.NEGATIVE_INFINITY
  #changedSinceProbe = false
  #probe: AbortController | undefined

  constructor(options: NetworkOptions = {}) {
    const { platform = process.platform } = options
    this.#options = { probeOrder: systemRouteOrder(platform), ...options, platform }
    this.#now = options.now ?? Date.now
  }

  get entries(): readonly InterfaceEntry[] {
    return this.#entries
  }

  /** Has told the present addresses when it returns, also when there are none. */
  start(): void {
    if (this.#timer) return
    this.#timer = setInterval(() => this.refresh(), READ_EVERY_MS).unref()
    this.refresh(true)
  }

  /** Tells nobody: whoever stops it has no address any more. */
  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
    this.#probe?.abort()
    this.#probe = undefined
    this.#entries = []
    this.#route = NO_ROUTE_ORDER
    this.#read = undefined
    this.#told = undefined
    this.#lastProbe = Number.NEGATIVE_INFINITY
  }

  /** Reads the adapters anew unless that was done just now. Cheap enough for every request. */
  refresh(force = false): void {
    if (!this.#timer) return
    const now = this.#now()
    if (!force && isWithin(READ_EVERY_MS, this.#lastRead, now)) return
    this.#lastRead = now
    const entries = this.#readEntries()
    const read = JSON.stringify(entries)
    if (read !== this.#read) {
      this.#read = read
      this.#entries = entries
      this.#changedSinceProbe = true
      this.#publish()
    }
    this.#probeWhenDue(now)
  }

  #readEntries(): readonly InterfaceEntry[] {
    const { readEntries, readInterfaces = networkInterfaces } = this.#options
    try {
      return readEntries ? readEntries() : readIPv4Interfaces(readInterfaces())
    } catch {
      return []
    }
  }

  #publish(): void {
    const addresses = rankAddresses(this.#entries, this.#route, this.#options.platform)
    const told = JSON.stringify(addresses)
    if (told === this.#told) return
    this.#told = told
    this.#options.onChange?.(addresses)
  }

  #probeWhenDue(now: number): void {
    const { probeOrder } = this.#options
    if (!probeOrder || this.#probe || this.#entries.length === 0) return
    const pause = this.#changedSinceProbe ? PROBE_PAUSE_MS : PROBE_EVERY_MS
    if (isWithin(pause, this.#lastProbe, now)) return
    this.#lastProbe = now
    this.#changedSinceProbe = false
    const probe = new AbortController()
    this.#probe = probe
    void this.#ask(probeOrder, probe)
  }

  async #ask(probeOrder: NonNullable<NetworkOptions['probeOrder']>, probe: AbortController): Promise<void> {
    const route = await probeOrder(probe.signal).catch(() => null)
    if (this.#probe !== probe) return
    this.#probe = undefined
    // The routes of a network that has changed meanwhile say nothing; the next refresh asks again.
    if (!route || this.#changedSinceProbe) return
    this.#route = route
    this.#publish()
  }
}

/** A clock that was set back holds nothing up. */
const isWithin = (ms: number, since: number, now: number): boolean => now >= since && now - since < ms
