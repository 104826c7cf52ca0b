import { isIPv4 } from 'node:net'
import type { NetworkInterfaceInfo } from 'node:os'
import { interfaceKind } from '../../lan/addresses/interface-kind'
import { octetsOf } from '../../lan/addresses/interfaces'
import { lanHost } from '../wire/addresses'

/** One address of this computer in a local network. */
export interface NetworkEntry {
  readonly name: string
  readonly address: string
  /** Empty when the system gives none. */
  readonly netmask: string
}

export type InterfaceReader = () => NodeJS.Dict<NetworkInterfaceInfo[]>

/** The local networks that this computer is part of, real adapters first; none while the system can't tell. */
export function networkEntries(read: InterfaceReader, platform: NodeJS.Platform): NetworkEntry[] {
  let listing: ReturnType<InterfaceReader>
  try {
    listing = read()
  } catch {
    return []
  }
  const rankOf = ({ name, address }: NetworkEntry) =>
    interfaceKind(name, platform) * 2 + (address.startsWith('169.254.') ? 1 : 0)
  return Object.entries(listing)
    .flatMap(([name, records = []]) =>
      records
        .filter(({ address, internal }) => !internal && lanHost(address))
        .map(({ address, netmask }) => ({ name, address, netmask: netmask ?? '' })),
    )
    .sort((one, other) => rankOf(one) - rankOf(other) || one.name.localeCompare(other.name))
}

/** Where a message reaches everybody in the network of this address; null for networks without such a place. */
export function broadcastFor({ address, netmask }: Pick<NetworkEntry, 'address' | 'netmask'>): string | null {
  if (!isIPv4(address) || !isIPv4(netmask)) return null
  const mask = octetsOf(netmask)
  const bits = mask.map((octet) => octet.toString(2).padStart(8, '0')).join('')
  if (!/^1{1,30}0+$/.test(bits)) return null
  return octetsOf(address)
    .map((octet, at) => octet | (255 - mask[at]!))
    .join('.')
}
