import { endsWithSync, LTC_BITS } from '#shared/timecode/ltc'
import { exactTimecodeRate } from '#shared/timecode/rates'
import type { LtcInputOptions, LtcInputReport } from '#shared/timecode/worklets'

const QUIETEST = 0.0005
/** Sync words whose distance differs by more than this part stand for another rate, or for a lost frame. */
const RATE_TOLERANCE = 0.025

/** Reads the frames out of an LTC signal that runs forwards. */
export class LtcDecoder {
  readonly #sampleRate: number
  readonly #rate: number
  readonly #samplesPerBit: number
  readonly #report: (report: LtcInputReport) => void

  #peak = 0
  /** The last level that was clear: 1, -1, or 0 before the first. */
  #level = 0
  #edgeAt = -1
  #halfPending = false
  readonly #bits = new Uint8Array(LTC_BITS)
  #count = 0
  #syncAt = -1
  /** What the last two sync words said. */
  #detectedFps = 0
  #warnedAt = Number.NEGATIVE_INFINITY

  constructor(sampleRate: number, fps: LtcInputOptions['fps'], report: (report: LtcInputReport) => void) {
    this.#sampleRate = sampleRate
    this.#rate = exactTimecodeRate(fps)
    this.#samplesPerBit = sampleRate / (this.#rate * LTC_BITS)
    this.#report = report
  }

  /** Takes a block of one channel that begins at the context's sample `now`. */
  process(input: Float32Array, now: number): void {
    for (let at = 0; at < input.length; at++) {
      const sample = input[at]!
      this.#peak = Math.max(Math.abs(sample), this.#peak * 0.9995)
      const threshold = Math.max(QUIETEST, this.#peak * 0.12)
      const level = sample > threshold ? 1 : sample < -threshold ? -1 : this.#level
      if (level === this.#level) continue
      this.#level = level
      this.#edge(now + at)
    }
  }

  #edge(now: number): void {
    const bits = (now - this.#edgeAt) / this.#samplesPerBit
    const isFirst = this.#edgeAt < 0
    this.#edgeAt = now
    if (isFirst) return
    if (bits >= 0.3 && bits <= 0.72) {
      if (this.#halfPending) this.#append(1, now)
      this.#halfPending = !this.#halfPending
    } else if (bits >= 0.78 && bits <= 1.25) {
      // A whole bit can't begin in the middle of one.
      if (this.#halfPending) this.#count = 0
      this.#halfPending = false
      this.#append(0, now)
    } else {
      this.#halfPending = false
      this.#count = 0
      // How long a line was silent or torn says nothing of its rate.
      this.#syncAt = -1
    }
  }

  #append(bit: number, now: number): void {
    this.#bits.copyWithin(0, 1)
    this.#bits[LTC_BITS - 1] = bit
    this.#count += 1
    if (this.#count >= LTC_BITS && endsWithSync(this.#bits)) this.#frame(now)
  }

  #frame(now: number): void {
    const before = this.#syncAt
    this.#syncAt = now
    if (before < 0) return
    const detectedFps = this.#sampleRate / (now - before)
    // A line that has lost some samples says another rate once.
    const isSteady = isSameRate(detectedFps, this.#detectedFps)
    this.#detectedFps = detectedFps
    if (isSameRate(detectedFps, this.#rate)) {
      this.#report({ bits: this.#bits.slice(), peak: this.#peak, contextTime: now / this.#sampleRate })
    } else if (isSteady && now - this.#warnedAt >= this.#sampleRate) {
      this.#warnedAt = now
      this.#report({ rateMismatch: true, detectedFps })
    }
  }
}

const isSameRate = (one: number, other: number) => Math.abs(one - other) <= other * RATE_TOLERANCE
