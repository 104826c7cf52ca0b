import { type InterfaceKind, interfaceKind, PHYSICAL, VIRTUAL } from './interface-kind'
import { type InterfaceEntry, naturally, octetsOf } from './interfaces'

/** Over which adapters the system sends, as it says itself. */
export interface RouteOrder {
  /** Adapters, the preferred one first. */
  readonly order: readonly string[]
  /** Those that the system reports as virtual. */
  readonly virtualInterfaces: readonly string[]
}

export const NO_ROUTE_ORDER: RouteOrder = { order: [], virtualInterfaces: [] }

export function privateAddress(address: string): boolean {
  const [first, second = 0] = octetsOf(address)
  return first === 10 || (first === 172 && second >= 16 && second < 32) || (first === 192 && second === 168)
}

/** The addresses of this computer, each once, the one that most likely works first. */
export function rankAddresses(
  entries: readonly InterfaceEntry[],
  { order, virtualInterfaces }: RouteOrder = NO_ROUTE_ORDER,
  platform?: NodeJS.Platform,
): string[] {
  /**
   * Windows lets people rename their adapters: whatever isn't virtual counts as physical there, so that an
   * adapter with a name of its own doesn't lose its place.
   */
  const kindOf = (name: string): InterfaceKind => {
    if (platform !== 'win32') return interfaceKind(name)
    return virtualInterfaces.includes(name) || interfaceKind(name, platform) === VIRTUAL ? VIRTUAL : PHYSICAL
  }
  const ranked = entries.map((entry) => {
    const place = order.indexOf(entry.name)
    return {
      ...entry,
      kind: kindOf(entry.name),
      place: place < 0 ? Number.POSITIVE_INFINITY : place,
      isPublic: Number(!privateAddress(entry.address)),
    }
  })
  ranked.sort(
    (one, other) =>
      one.kind - other.kind ||
      // Two that are both missing have no difference.
      (one.place === other.place ? 0 : one.place - other.place) ||
      one.isPublic - other.isPublic ||
      naturally(one.name, other.name) ||
      naturally(one.address, other.address),
  )
  return [...new Set(ranked.map(({ address }) => address))]
}
