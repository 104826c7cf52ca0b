import { isIPv4 } from 'node:net'
import type { NetworkInterfaceInfo } from 'node:os'

/** One IPv4 address at which other devices may reach this computer. */
export interface InterfaceEntry {
  /** The adapter as the system lists it; on Windows its owner can rename it. */
  readonly name: string
  readonly address: string
  /** Empty when the system gives none. */
  readonly netmask: string
}

/** The system's own listing, by adapter. */
export type InterfaceListing = Readonly<Record<string, readonly NetworkInterfaceInfo[] | undefined>>

/** "en2" stands before "en10", and 192.168.1.9 before 192.168.1.10. */
export const naturally = (one: string, other: string): number =>
  one.localeCompare(other, 'en', { numeric: true })

export const octetsOf = (address: string): number[] => address.split('.').map(Number)

/** Neither unspecified nor loopback, multicast, reserved or link-local: none of these leads in from outside. */
function isEntrance(address: string): boolean {
  const [first = 0, second] = octetsOf(address)
  return first > 0 && first < 224 && first !== 127 && !(first === 169 && second === 254)
}

export function readIPv4Interfaces(listing: unknown): InterfaceEntry[] {
  if (typeof listing !== 'object' || listing === null) throw new Error('Network interfaces unavailable')
  const entries = Object.entries(listing as InterfaceListing).flatMap(([name, records]) =>
    Array.isArray(records) ? records.flatMap((record) => entryOf(name, record)) : [],
  )
  return entries.sort(
    (one, other) => naturally(one.name, other.name) || naturally(one.address, other.address),
  )
}

function entryOf(name: string, record: NetworkInterfaceInfo | null): InterfaceEntry[] {
  // Some releases of Node say 4.
  if (!record || record.internal || !['IPv4', 4].includes(record.family)) return []
  if (!isIPv4(record.address) || !isEntrance(record.address)) return []
  return [{ name, address: record.address, netmask: record.netmask ?? '' }]
}
