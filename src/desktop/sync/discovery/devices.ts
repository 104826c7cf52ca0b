import type { SyncDevice } from '#shared/sync/records'
import type { SyncClock } from '../clock'
import type { Announcement } from './packets'

const LIFETIME_MS = 10_000
// Announcements prove nothing, so a noisy network must not fill the list.
const MAX_DEVICES = 64
const MAX_ADDRESSES = 8
const MAX_DEVICES_AT_ONE = 8

interface Row extends Announcement {
  readonly address: string
  /** Steady milliseconds. */
  readonly heard: number
  readonly lastSeen: number
}

const isSame = (one: Announcement, other: Announcement) =>
  one.name === other.name &&
  one.role === other.role &&
  one.port === other.port &&
  one.projectName === other.projectName

/** The computers that have been heard lately, each with the addresses from which it was. */
export class Devices {
  readonly #clock: SyncClock
  /** The first row of a device is the one that is believed. */
  readonly #rows = new Map<string, Map<string, Row>>()

  constructor(clock: SyncClock) {
    this.#clock = clock
  }

  /** Answers whether anybody could see a difference. */
  hear(id: string, address: string, { name, role, port, projectName }: Announcement): boolean {
    const rows = this.#rows.get(id) ?? new Map<string, Row>()
    const known = rows.get(address)
    const said = { name, role, port, projectName }
    if (!known && !this.#hasRoom(rows, address, said)) return false
    rows.set(address, { address, ...said, heard: this.#clock.steady(), lastSeen: this.#clock.wall() })
    this.#rows.set(id, rows)
    return !known || !isSame(known, said)
  }

  #hasRoom(rows: ReadonlyMap<string, Row>, address: string, said: Announcement): boolean {
    const [first] = rows.values()
    if (!first && this.#rows.size >= MAX_DEVICES) return false
    const there = [...this.#rows.values()].filter((others) => others.has(address)).length
    if (rows.size >= MAX_ADDRESSES || there >= MAX_DEVICES_AT_ONE) return false
    return !first || isSame(first, said)
  }

  leave(id: string, address: string): boolean {
    const rows = this.#rows.get(id)
    if (!rows?.delete(address)) return false
    if (rows.size === 0) this.#rows.delete(id)
    return true
  }

  /** Forgets who has said nothing for a while; answers whether there was anybody. */
  expire(): boolean {
    const now = this.#clock.steady()
    const silent = [...this.#rows].flatMap(([id, rows]) =>
      [...rows.values()]
        .filter(({ heard }) => now - heard > LIFETIME_MS)
        .map(({ address }) => ({ id, address })),
    )
    for (const { id, address } of silent) this.leave(id, address)
    return silent.length > 0
  }

  clear(): void {
    this.#rows.clear()
  }

  list(): SyncDevice[] {
    const devices = [...this.#rows].flatMap(([id, rows]) => {
      const [first] = rows.values()
      if (!first) return []
      const agreed = [...rows.values()].filter((row) => isSame(row, first))
      const addresses = agreed.map(({ address, port }) => `${address}:${port}`)
      const { name, role, projectName, lastSeen } = first
      return [{ id, name, role, projectName, lastSeen, addresses, host: addresses[0] ?? '' }]
    })
    const isHost = ({ role }: SyncDevice) => (role === 'host' ? 0 : 1)
    return devices.sort((one, other) => isHost(one) - isHost(other) || one.name.localeCompare(other.name))
  }
}
