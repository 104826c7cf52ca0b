import { ltcBitsAt } from '#shared/timecode/ltc'
import { exactTimecodeRate } from '#shared/timecode/rates'
import {
  LONGEST_LTC_DELAY,
  LTC_LEVEL_DB,
  type LtcOutputOptions,
  type LtcTransport,
} from '#shared/timecode/worklets'
import { clamp } from '#shared/values'

const HALF_BITS = 160
/** Further from the music the signal begins anew, which costs receivers some frames. Before that it only glides. */
const TOLERANCE_SECONDS = 0.08
/** Faster or slower by so much, receivers still take it for the same rate. */
const MOST_GLIDE = 0.01
/** Each message tells the place a little wrong: what they say in so long a time counts. */
const HEEDED_SECONDS = 0.2
const HEARTBEAT_SECONDS = 0.5
/** A page that opens a window stands still for a second, and goes on at the right place. */
const GIVEN_UP_SECONDS = 3
/** What a division leaves over must not cost a whole frame or sample. */
const HAIR = 1e-7

/** Writes LTC on one channel, following the transport messages. */
export class LtcEncoder {
  readonly #sampleRate: number
  readonly #options: LtcOutputOptions
  readonly #rate: number
  readonly #samplesPerFrame: number
  readonly #amplitude: number

  #running = false
  /** When the last transport message came, in samples of the context. */
  #heardAt = Number.NEGATIVE_INFINITY
  /** It ran when they stopped. */
  #starving = false
  #frame = 0
  /** How far that frame is; below 0 while it is still to begin. */
  #sample = 0
  #bits: Uint8Array = new Uint8Array()
  #halfBit = -1
  #sign = 1
  /** How far it is behind the music, in seconds. */
  #behind = 0

  constructor(sampleRate: number, options: LtcOutputOptions) {
    this.#sampleRate = sampleRate
    this.#options = options
    this.#rate = exactTimecodeRate(options.fps)
    this.#samplesPerFrame = sampleRate / this.#rate
    this.#amplitude = 10 ** (clamp(options.levelDb, LTC_LEVEL_DB.lowest, LTC_LEVEL_DB.highest) / 20)
  }

  /** `now`: the context's present sample. */
  follow(transport: LtcTransport, now: number): void {
    const unheard = (now - this.#heardAt) / this.#sampleRate
    this.#heardAt = now
    this.#starving = false
    const { playing, position, contextTime, locate, outputLatencySeconds: latency } = transport
    if (!playing || !(position >= 0 && position < Number.POSITIVE_INFINITY) || !isDelay(latency)) {
      this.#running = false
      return
    }
    const target = position + Math.max(0, now / this.#sampleRate - contextTime)
    /** What has to leave now, to be read when the music is there. */
    const due = target - latency
    const behind = due - (this.#frame + this.#sample / this.#samplesPerFrame) / this.#rate
    if (!this.#running || locate || Math.abs(behind) > TOLERANCE_SECONDS) this.#anchor(target, due)
    else this.#behind += (behind - this.#behind) * Math.min(1, unheard / HEEDED_SECONDS)
    this.#running = true
  }

  /**
   * Begins with the next whole frame, at its own time: half a frame could be read together with the other half of
   * the one before, and a frame that begins late stays late. None names a place that the music has left out.
   */
  #anchor(target: number, due: number): void {
    this.#load(Math.ceil(Math.max(target, due) * this.#rate - HAIR))
    this.#sample = -Math.round(Math.max(0, this.#frame - due * this.#rate) * this.#samplesPerFrame)
    this.#sign = 1
    this.#behind = 0
  }

  #load(frame: number): void {
    this.#frame = frame
    this.#bits = ltcBitsAt(frame / this.#rate, this.#options.fps)
    this.#halfBit = -1
  }

  /** Writes a block that begins at the context's sample `now`; true, once, when it waits for the page no longer. */
  process(outputs: readonly Float32Array[], now: number): boolean {
    for (const channel of outputs) channel.fill(0)
    const unheard = (now - this.#heardAt) / this.#sampleRate
    if (this.#running && unheard > HEARTBEAT_SECONDS) {
      this.#running = false
      this.#starving = true
    }
    if (this.#starving && unheard > GIVEN_UP_SECONDS) {
      this.#starving = false
      return true
    }
    if (!this.#running) return false
    const output = outputs[this.#options.channel - 1]
    if (output) for (let at = 0; at < output.length; at++) output[at] = this.#next()
    return false
  }

  #next(): number {
    const value = this.#sample < 0 ? 0 : this.#signal()
    this.#sample += 1 + clamp(this.#behind, -MOST_GLIDE, MOST_GLIDE)
    if (this.#sample >= this.#samplesPerFrame) {
      this.#sample -= this.#samplesPerFrame
      this.#load(this.#frame + 1)
    }
    return value
  }

  /** Each bit begins with a change of level, and a 1 has another one in its middle. */
  #signal(): number {
    const halfBit = Math.min(HALF_BITS - 1, Math.floor((this.#sample * HALF_BITS) / this.#samplesPerFrame))
    if (halfBit !== this.#halfBit) {
      this.#halfBit = halfBit
      if (halfBit % 2 === 0 || this.#bits[halfBit >> 1] === 1) this.#sign = -this.#sign
    }
    return this.#sign * this.#amplitude
  }
}

const isDelay = (seconds: number) => Math.abs(seconds) <= LONGEST_LTC_DELAY
