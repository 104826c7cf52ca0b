import type { Packet } from './audio-client'

/** A shorter pause is only the unevenness of the times that packets carry. */
const LEAST_SECONDS = 0.03
/** Sound may come this much later than it was played: only then silence is sure. */
const LATE_SECONDS = 0.2
/** After a longer one the computer has slept. */
const MOST_SECONDS = 10

/** Windows sends nothing while nothing plays: this tells how much silence belongs in between. */
export class Pauses {
  /** Until when everything is told. */
  #told: number
  #heardAt: number

  constructor(
    private readonly rate: number,
    begun: number,
  ) {
    this.#told = begun
    this.#heardAt = begun
  }

  /** How many frames of silence belong before a packet that has just arrived. */
  before({ frames, at }: Pick<Packet, 'frames' | 'at'>, now: number): number {
    const known = at !== null && at > this.#told - LATE_SECONDS && at < now + LATE_SECONDS
    const pause = known ? at - this.#told : 0
    this.#told = known ? at + frames / this.rate : now
    this.#heardAt = now
    return pause < LEAST_SECONDS ? 0 : this.#framesOf(pause)
  }

  /** How many have passed since the last packet, or since this was asked last, while nothing came. */
  until(now: number): number {
    const pause = now - LATE_SECONDS - this.#told
    if (pause <= 0 || now - this.#heardAt < LATE_SECONDS) return 0
    const frames = this.#framesOf(pause)
    this.#told += pause > MOST_SECONDS ? pause : frames / this.rate
    return frames
  }

  #framesOf(pause: number): number {
    return pause > MOST_SECONDS ? 0 : Math.floor(pause * this.rate)
  }
}
