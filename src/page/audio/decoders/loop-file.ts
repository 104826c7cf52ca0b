import type { DesktopBridge } from '#shared/bridge/table'
import { mediaIdOfAddress } from '#shared/media/address'
import type { LoopSound } from '#shared/media/records'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'

/** Part of a file, counted in its frames. */
export interface LoopRange {
  readonly first: number
  readonly end: number
  readonly sampleRate: number
  /** Where the card begins, in seconds of its file. */
  readonly start: number
}

/** An out point this close to the end of the file means the end, to its last frame. */
const END_SECONDS = 0.001

export const passSeconds = ({ first, end, sampleRate }: LoopRange) => (end - first) / sampleRate

/** The file's own end counts, which the card's length may miss by some milliseconds. */
export const endsWithFile = (track: Track) => cueEnd(track) > track.duration - END_SECONDS

/** Where the range ends, in seconds of the card's file. */
export const rangeEnd = (range: LoopRange) => range.start + passSeconds(range)

/** The address under which the player's server repeats a range of a file without end. */
export const loopAddress = (src: string, { first, end }: LoopRange) => `${src}?loop=${first}-${end}`

export const sameRange = (one: LoopRange | null, other: LoopRange | null) =>
  one?.first === other?.first && one?.end === other?.end

/** Knows which files the player's server can repeat. */
export class LoopFiles {
  readonly #desktop: Pick<DesktopBridge, 'ombrixDesktop'> | undefined
  readonly #ready: (mediaId: string) => void
  /** Null for a file that can't be repeated, or not yet. */
  readonly #sounds = new Map<string, LoopSound | null>()
  readonly #asked = new Set<string>()

  /** `ready` hears of each file that can be repeated from now on. */
  constructor(desktop: Pick<DesktopBridge, 'ombrixDesktop'> | undefined, ready: (mediaId: string) => void) {
    this.#desktop = desktop
    this.#ready = ready
  }

  /**
   * Has the file of a looping card made ready; until then, and when it can't be, the card loops as any file. What
   * was refused, as by a full disk, is asked for `again` with the next deck of the card.
   */
  prepare({ src, loop, originalMediaId }: Track, again = false): void {
    const id = mediaIdOfAddress(src)
    if (!id || !loop || !this.#desktop || this.#asked.has(id)) return
    if (again ? this.#sounds.get(id) : this.#sounds.has(id)) return
    this.#asked.add(id)
    void this.#desktop.ombrixDesktop
      .prepareLoop(id, originalMediaId)
      .catch(() => null)
      .then((sound) => {
        this.#asked.delete(id)
        this.#sounds.set(id, sound)
        if (sound) this.#ready(id)
      })
  }

  /** The repeated file has failed: the card goes on with the file itself. */
  giveUp(src: string): void {
    this.#sounds.set(mediaIdOfAddress(src) ?? '', null)
  }

  /** The card's range; none while its file can't be repeated. */
  rangeOf(track: Track): LoopRange | null {
    const sound = this.#sounds.get(mediaIdOfAddress(track.src) ?? '')
    if (!sound) return null
    const { sampleRate, frames, seekLag } = sound
    const start = cueStart(track)
    // The operator has set the points where the browser lands.
    const frameAt = (seconds: number) => Math.round(seconds * sampleRate) - (start > 0 ? seekLag : 0)
    const toEnd = endsWithFile(track)
    const first = Math.max(0, frameAt(start))
    const end = toEnd ? frames : Math.min(frames, frameAt(cueEnd(track)))
    return first < end ? { first, end, sampleRate, start } : null
  }

  /** What the card's decoder should play instead of this range, where null is the file itself; else undefined. */
  betterForm(present: LoopRange | null, track: Track, sounds: boolean): LoopRange | null | undefined {
    const range = this.rangeOf(track)
    if (track.loop) return range && !sameRange(present, range) ? range : undefined
    if (!present) return undefined
    const serves = sounds ? range && range.end <= present.end : sameRange(present, range)
    return serves ? undefined : null
  }
}
