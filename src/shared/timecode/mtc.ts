import { frameFrom, type TimecodeFrame, timecodeFrameAt } from './frames'
import { RATES, type TimecodeRate } from './rates'

/** Says where to wait, or from where the quarter frames go on. */
export function mtcFullFrameAt(position: number, fps: TimecodeRate): number[] {
  const { hours, minutes, seconds, frames } = timecodeFrameAt(position, fps)
  const hoursAndRate = RATES.indexOf(fps) * 32 + hours
  return [0xf0, 0x7f, 0x7f, 0x01, 0x01, hoursAndRate, minutes, seconds, frames, 0xf7]
}

/** The eight messages that name one frame while two of them pass. */
export function mtcQuarterFramesAt(position: number, fps: TimecodeRate): number[][] {
  const { hours, minutes, seconds, frames } = timecodeFrameAt(position, fps)
  const hoursAndRate = hours + RATES.indexOf(fps) * 32
  return [frames, seconds, minutes, hoursAndRate].flatMap((value, at) => [
    [0xf1, at * 32 + (value & 15)],
    [0xf1, at * 32 + 16 + (value >> 4)],
  ])
}

const PIECES = 8
/** The highest value of each piece; the last also holds the rate. */
const HIGHEST = [15, 1, 15, 3, 15, 3, 15, 7]

/** Puts the timecode messages of one MIDI input together. */
export class MtcDecoder {
  readonly #pieces = new Array<number>(PIECES).fill(0)
  #last: number | null = null
  #count = 0
  #direction = 0

  reset(): void {
    this.#last = null
    this.#count = 0
    this.#direction = 0
  }

  /** Takes one whole message; the frame that it completes, or null. */
  push(message: ArrayLike<number>): TimecodeFrame | null {
    if (isFullFrame(message)) {
      this.reset()
      return readFullFrame(message)
    }
    const [status, data = 128] = Array.from(message)
    if (message.length !== 2 || status !== 0xf1 || data > 127) return null
    this.#take(data >> 4, data & 15)
    return this.#complete()
  }

  #take(piece: number, value: number): void {
    const step = this.#last === null ? 0 : stepTo(piece, this.#last)
    const goesOn = step !== 0 && (this.#direction === 0 || step === this.#direction)
    this.#direction = goesOn ? step : 0
    this.#count = goesOn ? this.#count + 1 : 1
    this.#last = piece
    this.#pieces[piece] = value
  }

  #complete(): TimecodeFrame | null {
    const end = this.#direction > 0 ? PIECES - 1 : 0
    if (this.#count < PIECES || this.#last !== end) return null
    this.#count = 0
    const pieces = this.#pieces
    if (pieces.some((value, at) => value > HIGHEST[at]!)) return null
    const number = (at: number) => pieces[at]! + 16 * pieces[at + 1]!
    const hoursAndRate = number(6)
    return frameFrom(
      { hours: hoursAndRate & 31, minutes: number(4), seconds: number(2), frames: number(0) },
      RATES[hoursAndRate >> 5]!,
      { running: true, reverse: this.#direction < 0, compensateFrames: 2 * this.#direction },
    )
  }
}

function stepTo(piece: number, last: number): number {
  if (piece === (last + 1) % PIECES) return 1
  return piece === (last + PIECES - 1) % PIECES ? -1 : 0
}

/** Of any device: who listens to one input hears what comes in there. */
const isFullFrame = (message: ArrayLike<number>): boolean =>
  message.length === 10 &&
  message[0] === 0xf0 &&
  message[1] === 0x7f &&
  message[3] === 0x01 &&
  message[4] === 0x01 &&
  message[9] === 0xf7

function readFullFrame(message: ArrayLike<number>): TimecodeFrame | null {
  const [device, , , hoursAndRate, minutes, seconds, frames] = Array.from(message).slice(2)
  const values = [device!, hoursAndRate!, minutes!, seconds!, frames!]
  if (values.some((value) => value > 127)) return null
  return frameFrom(
    { hours: hoursAndRate! & 31, minutes: minutes!, seconds: seconds!, frames: frames! },
    RATES[hoursAndRate! >> 5]!,
    { running: false },
  )
}
