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
}

/** An out point this close to the end of the file means the end, to its last frame. */
const END_SECONDS = 0.001

export const passSeconds = ({ first, end, sampleRate }: LoopRange) => (end - first) / sampleRate

/** The address under which the player's server repeats a range of a file without end. */
export const loopAddress = (src: string, { first, end }: LoopRange) => `${src}?loop=${first}-${end}`

const sameRange = (one: LoopRange | null, other: LoopRange | null) =>
  one?.first === other?.first && one?.end === other?.end

/** Knows which files the player's server can repeat. */
export class LoopFiles {
  readonly #desktop: Pick<DesktopBridge, 'ombrixDesktop'> | undefined
  readonly #ready: (mediaId: string) => void
  readonly #sounds = new Map<string, LoopSound | null>()

  /** `ready` hears of each file that can be repeated from now on. */
  constructor(desktop: Pick<DesktopBridge, 'ombrixDesktop'> | undefined, ready: (mediaId: string) => void) {
    this.#desktop = desktop
    this.#ready = ready
  }

  /** Has the file of a looping card made ready; until then, and when it can't be, the card loops as any file. */
  prepare({ src, loop }: Track): void {
    const id = mediaIdOfAddress(src)
    if (!id || !loop || !this.#desktop || this.#sounds.has(id)) return
    this.#sounds.set(id, null)
    this.#desktop.ombrixDesktop.prepareLoop(id).then(
      (sound) => {
        if (!sound) return void this.#sounds.delete(id)
        this.#sounds.set(id, sound)
        this.#ready(id)
      },
      () => this.#sounds.delete(id),
    )
  }

  /** The card's range; none while its file can't be repeated. */
  rangeOf(track: Track): LoopRange | null {
    const sound = this.#sounds.get(mediaIdOfAddress(track.src) ?? '')
    if (!sound) return null
    const { sampleRate, frames } = sound
    const first = Math.round(cueStart(track) * sampleRate)
    const toEnd = cueEnd(track) > track.duration - END_SECONDS
    const end = toEnd ? frames : Math.min(frames, Math.round(cueEnd(track) * sampleRate))
    return first < end ? { first, end, sampleRate } : null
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
