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
  /** How much later than `position` says the card is heard; below 0 where the timecode itself has more before it. */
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
const TOLERANCE_SECONDS = 0.06
/** A card that is heard tells another place several times in so long a time. */
const LONGEST_REST_MS = 100

/** Timecode has one speed. */
export const isFullSpeed = (playbackRate: number) => Math.abs(playbackRate - 1) < 0.001

/** Decides what runs, and when it has to begin anew. Never counts on by itself: the position is always the deck's. */
export class TimecodeOutputClock {
  #last: { readonly snapshot: TransportSnapshot; readonly running: boolean; readonly at: number } | null =
    null
  #movedAt = Number.NEGATIVE_INFINITY

  /** `now` in milliseconds. */
  update(snapshot: TransportSnapshot, now: number): OutputPlan {
    const { trackId, position, playbackRate, outputLatencySeconds } = snapshot
    if (!(Math.abs(outputLatencySeconds) <= LONGEST_LATENCY)) {
      throw new Error('音频输出延迟无效，时间码输出已关闭。')
    }
    const isPlace = position >= 0 && position < Number.POSITIVE_INFINITY
    const running = trackId !== null && isPlace && isFullSpeed(playbackRate) && this.#isHeard(snapshot, now)
    const locate = this.#isElsewhere(snapshot, running, now)
    this.#last = { snapshot, running, at: now }
    return { running, locate, position: isPlace ? position : 0, outputLatencySeconds }
  }

  /** The next update begins anew. */
  reset(): void {
    this.#last = null
  }

  /** An output that opens lets a card wait for seconds, though it plays. */
  #isHeard(snapshot: TransportSnapshot, now: number): boolean {
    const last = this.#last?.snapshot
    if (!last || isOther(snapshot, last)) this.#movedAt = Number.NEGATIVE_INFINITY
    else if (snapshot.position !== last.position) this.#movedAt = now
    return snapshot.playing && now - this.#movedAt <= LONGEST_REST_MS
  }

  /** A page that was held up finds the card where it should be, and the timecode has gone on with it. */
  #isElsewhere(snapshot: TransportSnapshot, running: boolean, now: number): boolean {
    if (!this.#last || running !== this.#last.running || isOther(snapshot, this.#last.snapshot)) return true
    const { snapshot: last, at } = this.#last
    const expected = last.position + (running ? (now - at) / 1000 : 0)
    return Math.abs(snapshot.position - expected) > TOLERANCE_SECONDS
  }
}

const isOther = (one: TransportSnapshot, other: TransportSnapshot) =>
  one.trackId !== other.trackId || one.playing !== other.playing || one.revision !== other.revision
