import type { Stop } from '#shared/scope'
import { mtcFullFrameAt, mtcQuarterFramesAt } from '#shared/timecode/mtc'
import { exactTimecodeRate, type TimecodeRate } from '#shared/timecode/rates'

/** A snapshot tells the position in steps of some milliseconds: this part of the difference evens them out. */
const FOLLOWED_PART = 1 / 50
/** Further away the music has jumped. */
const TOLERANCE_MS = 80
const HEARTBEAT_MS = 500
/** A timer may wake up this much early. */
const EARLY_MS = 0.5
/** A position that was made by a division must not skip a frame. */
const HAIR = 1e-7

const PIECES = 8
/** While the eight pieces that name a frame are sent, two frames pass. */
const FRAMES_OF_SET = 2

export interface Following {
  /** Timecode in seconds, now. */
  readonly position: number
  readonly playing: boolean
  readonly locate: boolean
  /** How much later the programme is heard. */
  readonly latencySeconds: number
}

interface Surroundings {
  readonly fps: TimecodeRate
  readonly send: (message: readonly number[]) => void
  /** Milliseconds of a clock that never jumps. */
  readonly now: () => number
  readonly timer: (ms: number, run: () => void) => Stop
}

/**
 * Sends MIDI timecode by its own even clock, which follows the player's. Every message has its moment, and none is
 * sent ahead; after a hold-up the next one is that of the present.
 */
export class MtcClock {
  readonly #around: Surroundings
  readonly #frameMs: number
  readonly #quarterMs: number
  /** Sending can end it: a port that fails gets nothing more. */
  #runs = false
  #stopTimer: Stop = () => {}
  #heardAt = 0
  /** When the timecode that is heard was at 0. */
  #zero = 0
  /** The frame with which the quarter frames began. */
  #first = 0
  /** How many of them are past, sent or not. */
  #past = 0
  #set: readonly (readonly number[])[] = []

  constructor(around: Surroundings) {
    this.#around = around
    this.#frameMs = 1000 / exactTimecodeRate(around.fps)
    this.#quarterMs = this.#frameMs / 4
  }

  follow({ position, playing, locate, latencySeconds }: Following): void {
    const now = this.#around.now()
    this.#heardAt = now
    const zero = now + (latencySeconds - position) * 1000
    const isNear = Math.abs(zero - this.#zero) <= TOLERANCE_MS
    if (playing && !locate && this.#runs && isNear) {
      this.#zero += (zero - this.#zero) * FOLLOWED_PART
      return
    }
    this.stop()
    this.#runs = playing
    if (playing || locate) this.#around.send(mtcFullFrameAt(position, this.#around.fps))
    if (!this.#runs) return
    this.#zero = zero
    this.#first = Math.ceil((position * 1000) / this.#frameMs - HAIR)
    this.#past = 0
    this.#wait()
  }

  stop(): void {
    this.#runs = false
    this.#stopTimer()
  }

  /** When a quarter frame leaves: the first one a quarter after the start of the frame that it names. */
  #due(index: number): number {
    return this.#zero + this.#first * this.#frameMs + (index + 1) * this.#quarterMs
  }

  #wait(): void {
    const left = this.#due(this.#past) - this.#around.now()
    this.#stopTimer = this.#around.timer(Math.max(0, left), () => this.#tick())
  }

  #tick(): void {
    const now = this.#around.now()
    if (now - this.#heardAt > HEARTBEAT_MS) {
      this.stop()
      return
    }
    const present = Math.floor((now + EARLY_MS - this.#due(0)) / this.#quarterMs)
    if (present >= this.#past) {
      this.#around.send(this.#quarterFrame(present))
      this.#past = present + 1
    }
    if (this.#runs) this.#wait()
  }

  #quarterFrame(index: number): readonly number[] {
    const piece = index % PIECES
    const isNewSet = Math.floor(index / PIECES) > Math.floor((this.#past - 1) / PIECES)
    if (isNewSet) {
      const frame = this.#first + FRAMES_OF_SET * Math.floor(index / PIECES)
      this.#set = mtcQuarterFramesAt((frame * this.#frameMs) / 1000, this.#around.fps)
    }
    return this.#set[piece]!
  }
}
