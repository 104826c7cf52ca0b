import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import type { OutputBus } from './deck'

interface Entry {
  sourceUrl: string
  outputBus: OutputBus
  seconds: number
}

const clampToCue = (track: Track, seconds: number) =>
  Math.min(cueEnd(track), Math.max(cueStart(track), seconds))

/** Where the operator wants a stopped card to begin: kept without opening or seeking any media. */
export class PausedSeekPositions {
  readonly #entries = new Map<string, Entry>()

  set(track: Track, outputBus: OutputBus, seconds: number): number | undefined {
    if (!track.src || !Number.isFinite(seconds) || !(track.duration > 0)) return undefined
    const position = clampToCue(track, seconds)
    this.#entries.set(track.id, { sourceUrl: track.src, outputBus, seconds: position })
    return position
  }

  /** A position chosen for another file or another bus is forgotten. */
  get(track: Track, outputBus: OutputBus): number | undefined {
    const entry = this.#entries.get(track.id)
    if (!entry) return undefined
    if (
      !track.src ||
      entry.sourceUrl !== track.src ||
      entry.outputBus !== outputBus ||
      !(track.duration > 0)
    ) {
      this.#entries.delete(track.id)
      return undefined
    }
    return clampToCue(track, entry.seconds)
  }

  delete(id: string): void {
    this.#entries.delete(id)
  }

  clear(): void {
    this.#entries.clear()
  }

  /** Forgets the positions of cards that are gone or have another file. */
  prune(tracks: Iterable<Track>): void {
    if (this.#entries.size === 0) return
    const sources = new Map<string, string | undefined>()
    for (const track of tracks) if (this.#entries.has(track.id)) sources.set(track.id, track.src)
    for (const [id, entry] of this.#entries) if (sources.get(id) !== entry.sourceUrl) this.#entries.delete(id)
  }
}
