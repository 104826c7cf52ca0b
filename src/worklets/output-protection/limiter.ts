/** Points between two samples are computed from this many samples around them. */
const TAPS = 12
/** Three points between each two samples, which makes four with the sample itself. */
const POINTS = 3
const HOLD_SECONDS = 0.02
const RELEASE_SECONDS = 0.05
/** Just below full scale, so that rounding never makes a sample of 1 into a sample over 1. */
const CEILING = 0.99999

/** For each point between two samples, the weights of the samples around it. */
function interpolationWeights(): Float32Array {
  const weights = new Float32Array(POINTS * TAPS)
  for (let point = 0; point < POINTS; point++) {
    const place = TAPS / 2 - 1 + (point + 1) / (POINTS + 1)
    let sum = 0
    for (let tap = 0; tap < TAPS; tap++) {
      const distance = (tap - place) * Math.PI
      const window = Math.cos(distance / TAPS) ** 2
      const weight = (Math.sin(distance) / distance) * window
      weights[point * TAPS + tap] = weight
      sum += weight
    }
    for (let tap = 0; tap < TAPS; tap++) weights[point * TAPS + tap]! /= sum
  }
  return weights
}

/**
 * Holds any sound to full scale, also between the samples, and leaves everything else untouched. The
 * sound is delayed by `latencyFrames`, so that the gain has arrived before the peak leaves; one gain for
 * all channels keeps the stereo image still. A block allocates nothing.
 */
export class OutputProtectionDSP {
  readonly latencyFrames: number
  readonly #weights = interpolationWeights()
  /** No point between samples below this level can reach full scale. */
  readonly #quiet: number
  readonly #mask: number
  readonly #delays: Float32Array[]
  /** The frame after the last one that a channel's delay line holds. */
  readonly #heldUntil: Float64Array
  /** Since when no sample has been loud enough to need the points between, for each channel. */
  readonly #loudFor: Int32Array

  /** The lowest gain of the look-ahead: candidates in rising order, with the frame that each came from. */
  readonly #lowestWindow: number
  readonly #candidates: Float64Array
  readonly #candidateFrames: Float64Array
  #firstCandidate = 0
  #candidateCount = 0

  readonly #holdFrames: number
  readonly #release: number
  #held = 0
  #envelope = 1

  /** The envelope's last values, whose mean is the gain. */
  readonly #recent: Float64Array
  #recentAt = 0
  #recentSum: number
  /** How many values in a row have been exactly 1. */
  #openFor: number
  #frame = 0

  constructor(rate: number, channelCount: number) {
    this.latencyFrames = Math.ceil(0.005 * rate)
    const smoothing = this.latencyFrames - TAPS / 2 + 1
    this.#lowestWindow = smoothing + 1
    let size = 1
    while (size < this.latencyFrames + TAPS) size *= 2
    this.#mask = size - 1
    this.#delays = Array.from({ length: channelCount }, () => new Float32Array(size))
    this.#heldUntil = new Float64Array(channelCount)
    this.#loudFor = new Int32Array(channelCount)
    this.#candidates = new Float64Array(size)
    this.#candidateFrames = new Float64Array(size)
    this.#recent = new Float64Array(smoothing).fill(1)
    this.#recentSum = smoothing
    this.#openFor = smoothing
    this.#holdFrames = Math.round(HOLD_SECONDS * rate)
    this.#release = 1 - Math.exp(-1 / (RELEASE_SECONDS * rate))
    let highest = 0
    for (let point = 0; point < POINTS; point++) {
      let reach = 0
      for (let tap = 0; tap < TAPS; tap++) reach += Math.abs(this.#weights[point * TAPS + tap]!)
      highest = Math.max(highest, reach)
    }
    this.#quiet = CEILING / highest
  }

  reset(): void {
    for (const delay of this.#delays) delay.fill(0)
    this.#loudFor.fill(0)
    this.#candidateCount = 0
    this.#held = 0
    this.#envelope = 1
    this.#recent.fill(1)
    this.#recentSum = this.#recent.length
    this.#openFor = this.#recent.length
  }

  /** Writes every output channel. True when samples came in that are no numbers; they play as silence. */
  process(inputs: readonly Float32Array[], outputs: readonly Float32Array[], frames: number): boolean {
    const channels = Math.min(outputs.length, this.#delays.length)
    const begin = this.#frame
    let broken = false
    for (let channel = 0; channel < channels; channel++) {
      // What a channel held before it was away for a while must not be heard now.
      if (this.#heldUntil[channel] !== begin) this.#delays[channel]!.fill(0)
      this.#heldUntil[channel] = begin + frames
    }
    for (let index = 0; index < frames; index++) {
      const frame = begin + index
      let peak = 0
      for (let channel = 0; channel < channels; channel++) {
        const input = inputs[channel]
        let sample = input === undefined ? 0 : input[index]!
        if (!(Math.abs(sample) < Number.POSITIVE_INFINITY)) {
          sample = 0
          broken = true
        }
        this.#delays[channel]![frame & this.#mask] = sample
        peak = Math.max(peak, this.#peakAt(channel, frame, Math.abs(sample)))
      }
      const gain = this.#gainFor(peak > CEILING ? CEILING / peak : 1, frame)
      const leaving = (frame - this.latencyFrames) & this.#mask
      for (let channel = 0; channel < channels; channel++) {
        const sample = this.#delays[channel]![leaving]! * gain
        outputs[channel]![index] = Math.min(1, Math.max(-1, sample))
      }
    }
    this.#frame = begin + frames
    for (let channel = channels; channel < outputs.length; channel++) outputs[channel]!.fill(0)
    return broken
  }

  /** The highest level from one sample to the next, half a filter ago; 0 while nothing can be over. */
  #peakAt(channel: number, frame: number, level: number): number {
    if (level > this.#quiet) this.#loudFor[channel] = TAPS
    else if (this.#loudFor[channel] === 0) return 0
    else this.#loudFor[channel]! -= 1
    const delay = this.#delays[channel]!
    const oldest = frame - TAPS + 1
    const middle = oldest + TAPS / 2 - 1
    let peak = Math.max(Math.abs(delay[middle & this.#mask]!), Math.abs(delay[(middle + 1) & this.#mask]!))
    for (let point = 0; point < POINTS; point++) {
      let value = 0
      for (let tap = 0; tap < TAPS; tap++) {
        value += delay[(oldest + tap) & this.#mask]! * this.#weights[point * TAPS + tap]!
      }
      peak = Math.max(peak, Math.abs(value))
    }
    return peak
  }

  /** The gain for the sample that leaves now, while `needed` is what the newest peak asks for. */
  #gainFor(needed: number, frame: number): number {
    const lowest = this.#lowestOfLookAhead(needed, frame)
    if (lowest <= this.#envelope) {
      this.#envelope = lowest
      this.#held = this.#holdFrames
    } else if (this.#held > 0) {
      this.#held -= 1
    } else {
      this.#envelope += (lowest - this.#envelope) * this.#release
      if (lowest === 1 && this.#envelope > 0.9999) this.#envelope = 1
    }

    const recent = this.#recent
    this.#recentSum += this.#envelope - recent[this.#recentAt]!
    recent[this.#recentAt] = this.#envelope
    this.#recentAt = this.#recentAt + 1 === recent.length ? 0 : this.#recentAt + 1
    this.#openFor = this.#envelope === 1 ? this.#openFor + 1 : 0
    if (this.#openFor < recent.length) return this.#recentSum / recent.length
    // Rounding has gathered in the sum; fully open is exactly 1.
    this.#recentSum = recent.length
    return 1
  }

  #lowestOfLookAhead(needed: number, frame: number): number {
    const mask = this.#mask
    while (
      this.#candidateCount > 0 &&
      this.#candidates[(this.#firstCandidate + this.#candidateCount - 1) & mask]! >= needed
    ) {
      this.#candidateCount -= 1
    }
    const place = (this.#firstCandidate + this.#candidateCount) & mask
    this.#candidates[place] = needed
    this.#candidateFrames[place] = frame
    this.#candidateCount += 1
    if (this.#candidateFrames[this.#firstCandidate & mask]! <= frame - this.#lowestWindow) {
      this.#firstCandidate = (this.#firstCandidate + 1) & mask
      this.#candidateCount -= 1
    }
    return this.#candidates[this.#firstCandidate & mask]!
  }
}
