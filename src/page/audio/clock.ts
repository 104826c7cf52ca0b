import { type Observable, observable } from '#shared/observable'
import type { Stop } from '#shared/scope'

type Listener = () => void

/** Listeners by card; a card's entry goes with its last listener. */
class CardListeners {
  readonly #cards = new Map<string, Set<Listener>>()

  add(id: string, listener: Listener): void {
    const listeners = this.#cards.get(id)
    if (listeners) listeners.add(listener)
    else this.#cards.set(id, new Set([listener]))
  }

  remove(id: string, listener: Listener): void {
    const listeners = this.#cards.get(id)
    if (listeners?.delete(listener) && listeners.size === 0) this.#cards.delete(id)
  }

  of(id: string): Iterable<Listener> {
    return this.#cards.get(id) ?? []
  }

  ids(): Iterable<string> {
    return this.#cards.keys()
  }
}

export type CardPositions = Readonly<Record<string, number>>

const finite = (seconds: number) => (Number.isFinite(seconds) ? seconds : 0)

/**
 * Publishes playback positions in frames: one call replaces the positions of all sounding cards, and
 * wakes only those listeners whose value changed, each of them once.
 */
export class PlaybackClock {
  #primary = 0
  #tracks: CardPositions = {}
  readonly #ofPrimary = new Set<Listener>()
  readonly #ofTrack = new CardListeners()
  readonly #fallback = new CardListeners()
  readonly #fromAfar = observable(0)

  /** The position of the card that owns the main transport. */
  getPrimary(): number {
    return this.#primary
  }

  /** The position for the transport: of that card when one is given, else of the primary card. */
  getTransport(trackId?: string | null): number {
    return trackId ? (this.getTrack(trackId) ?? 0) : this.#primary
  }

  /** Nothing while the card is not sounding. */
  getTrack(id: string): number | undefined {
    return Object.hasOwn(this.#tracks, id) ? this.#tracks[id] : undefined
  }

  publish(next: CardPositions, primarySeconds?: number): void {
    const primary = primarySeconds === undefined ? this.#primary : finite(primarySeconds)
    const primaryChanged = primary !== this.#primary
    const before = this.#tracks
    const changed = Object.keys(before).filter((id) => !Object.hasOwn(next, id) || next[id] !== before[id])
    for (const id of Object.keys(next)) if (!Object.hasOwn(before, id)) changed.push(id)
    if (!primaryChanged && changed.length === 0) return

    this.#tracks = next
    this.#primary = primary
    const woken = new Set<Listener>()
    if (primaryChanged) {
      for (const listener of this.#ofPrimary) woken.add(listener)
      for (const id of this.#fallback.ids()) {
        if (!Object.hasOwn(next, id)) for (const listener of this.#fallback.of(id)) woken.add(listener)
      }
    }
    for (const id of changed) for (const listener of this.#ofTrack.of(id)) woken.add(listener)
    for (const listener of woken) listener()
  }

  setPrimary(seconds: number): void {
    this.publish(this.#tracks, seconds)
  }

  setTrack(id: string, seconds: number): void {
    if (id) this.publish({ ...this.#tracks, [id]: finite(seconds) })
  }

  setTracks(next: CardPositions): void {
    this.publish(next)
  }

  subscribePrimary(listener: Listener): Stop {
    this.#ofPrimary.add(listener)
    return () => this.#ofPrimary.delete(listener)
  }

  /** For a board around the stage: it goes on while the main window is hidden, and shows thousandths. */
  subscribeFromAfar(listener: Listener): Stop {
    const unsubscribe = this.subscribePrimary(listener)
    this.#fromAfar.set(this.#fromAfar.get() + 1)
    return () => {
      unsubscribe()
      this.#fromAfar.set(this.#fromAfar.get() - 1)
    }
  }

  /** How many boards follow the primary position at this moment. */
  get fromAfar(): Observable<number> {
    return this.#fromAfar
  }

  /** With the fallback, also told of the primary position while this card has no live one. */
  subscribeTrack(id: string, listener: Listener, primaryFallback = false): Stop {
    this.#ofTrack.add(id, listener)
    if (primaryFallback) this.#fallback.add(id, listener)
    return () => {
      this.#ofTrack.remove(id, listener)
      if (primaryFallback) this.#fallback.remove(id, listener)
    }
  }
}

/** The one clock of the page: the Player publishes, every view reads. */
export const playbackClock = new PlaybackClock()
