import type { OutputBus } from './decks/deck'

/** At most this many cards sound at once. */
export const PLAYBACK_LIMIT = 5

export const PLAYBACK_LIMIT_MESSAGE = '最多同时播放5首音乐，请减少本次播放曲目或先停止部分音乐。'

export interface CapacityItem {
  id: string
  outputBus: OutputBus
}

export interface PlaybackLease {
  /** False once a newer request took the card over, or the reservation was cancelled. */
  isCurrent(id: string): boolean
  /** Without an identifier, gives back all that this lease still holds. */
  release(id?: string): void
}

interface Reservation {
  lease: PlaybackLease
  outputBus: OutputBus
}

/**
 * Admits starts before they do any work. Slots count cards, not decoders, and an exclusive start
 * replaces the cards of its bus only for its own request: until it sounds they count for everybody else.
 */
export class PlaybackCapacity {
  readonly #active: () => Iterable<CapacityItem>
  readonly #changed: (pendingIds: readonly string[]) => void
  readonly #pending = new Map<string, Reservation>()

  constructor(
    active: () => Iterable<CapacityItem>,
    changed: (pendingIds: readonly string[]) => void = () => {},
  ) {
    this.#active = active
    this.#changed = changed
  }

  canReserve(
    items: readonly CapacityItem[],
    exclusiveBuses: readonly OutputBus[] = [],
    replacedIds: readonly string[] = [],
  ): boolean {
    const requested = new Set(items.map((item) => item.id))
    if (requested.size > PLAYBACK_LIMIT) return false
    const stays = (id: string, bus: OutputBus) => !exclusiveBuses.includes(bus) && !replacedIds.includes(id)
    const occupied = new Set(requested)
    for (const item of this.#active()) if (stays(item.id, item.outputBus)) occupied.add(item.id)
    for (const [id, held] of this.#pending) if (stays(id, held.outputBus)) occupied.add(id)
    return occupied.size <= PLAYBACK_LIMIT
  }

  reserve(
    items: readonly CapacityItem[],
    exclusiveBuses: readonly OutputBus[] = [],
    replacedIds: readonly string[] = [],
  ): PlaybackLease | null {
    if (!this.canReserve(items, exclusiveBuses, replacedIds)) return null
    for (const bus of exclusiveBuses) this.cancelBus(bus)
    this.cancel(replacedIds)
    const holds = (id: string) => this.#pending.get(id)?.lease === lease
    const lease: PlaybackLease = {
      isCurrent: holds,
      release: (id) => {
        for (const held of id === undefined ? items.map((item) => item.id) : [id]) {
          if (holds(held)) this.#pending.delete(held)
        }
        this.#tell()
      },
    }
    for (const item of items) this.#pending.set(item.id, { lease, outputBus: item.outputBus })
    this.#tell()
    return lease
  }

  pendingIds(): Set<string> {
    return new Set(this.#pending.keys())
  }

  /** A start on this bus is under way, other than that of the given card. */
  isReserved(bus: OutputBus, exceptId?: string): boolean {
    return [...this.#pending].some(([id, { outputBus }]) => outputBus === bus && id !== exceptId)
  }

  cancelBus(bus: OutputBus): void {
    for (const [id, held] of this.#pending) if (held.outputBus === bus) this.#pending.delete(id)
    this.#tell()
  }

  /** Without identifiers, drops every reservation. */
  cancel(ids?: Iterable<string>): void {
    if (ids === undefined) this.#pending.clear()
    else for (const id of ids) this.#pending.delete(id)
    this.#tell()
  }

  #tell(): void {
    this.#changed([...this.#pending.keys()])
  }
}
