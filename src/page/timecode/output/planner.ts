/** Where the leading card of the main output is. */
export interface TransportSnapshot {
  readonly trackId: string | null
  /** Seconds since the card's IN point. */
  readonly position: number
  /** The card is heard: it neither waits, nor seeks, nor stands. */
  readonly playing: boolean
  readonly playbackRate: number
  /** Another number each time somebody has put the playhead elsewhere. */
  readonly revision: number
  /** How much later than `position` says the card is heard. */
  readonly outputLatencySeconds: number
}

/** What goes out now. */
export interface OutputPlan {
  readonly running: boolean
  /** The timecode begins anew here. */
  readonly locate: boolean
  readonly position: number
  readonly outputLatencySeconds: number
}

const LONGEST_LATENCY = 0.1
const LONGEST_GAP = 0.15
const TOLERANCE_SECONDS = 0.06

/** Timecode has one speed. */
export const isFullSpeed = (playbackRate: number) => Math.abs(playbackRate - 1) < 0.001

/** Decides what runs, and when it has to begin anew. Never counts on by itself: the position is always the deck's. */
export class TimecodeOutputClock {
  #last: { readonly snapshot: TransportSnapshot; readonly at: number } | null = null

  /** `now` in milliseconds. */
  update(snapshot: TransportSnapshot, now: number): OutputPlan {
    const { trackId, position, playing, playbackRate, outputLatencySeconds } = snapshot
    if (!(outputLatencySeconds >= 0 && outputLatencySeconds <= LONGEST_LATENCY)) {
      throw new Error('音频输出延迟无效，时间码输出已关闭。')
    }
    const isPlace = position >= 0 && position < Number.POSITIVE_INFINITY
    const locate = this.#isElsewhere(snapshot, now)
    this.#last = { snapshot, at: now }
    return {
      running: trackId !== null && playing && isPlace && isFullSpeed(playbackRate),
      locate,
      position: isPlace ? position : 0,
      outputLatencySeconds,
    }
  }

  /** The next update begins anew. */
  reset(): void {
    this.#last = null
  }

  #isElsewhere(snapshot: TransportSnapshot, now: number): boolean {
    if (!this.#last) return true
    const { snapshot: last, at } = this.#last
    const gap = (now - at) / 1000
    const expected = last.position + (last.playing ? gap : 0)
    return (
      snapshot.trackId !== last.trackId ||
      snapshot.playing !== last.playing ||
      snapshot.revision !== last.revision ||
      snapshot.outputLatencySeconds !== last.outputLatencySeconds ||
      gap > LONGEST_GAP ||
      Math.abs(snapshot.position - expected) > TOLERANCE_SECONDS
    )
  }
}
