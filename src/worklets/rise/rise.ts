const RISE_SECONDS = 0.005

/** Lets sound through as it is, but for those that are to rise: one after a silence, from its first sample on. */
export class Rise {
  readonly #step: number
  /** From silence at 0 to the full sound at 1. */
  #way = 1
  #rested = true
  /** The number of the last sound that rose. */
  #last = 0

  constructor(sampleRate: number) {
    this.#step = 1 / (RISE_SECONDS * sampleRate)
  }

  /** There was no sound. */
  rest(): void {
    this.#rested = true
    this.#way = 1
  }

  /**
   * A new number means that the next sound after a silence rises, 0 that none does. The output has to be silent
   * before. Plain loops: what is thrown away on the audio thread is cleaned up there.
   */
  process(input: readonly Float32Array[], output: readonly Float32Array[], number: number): void {
    if (input.every(isSilent)) {
      this.rest()
      return
    }
    if (this.#rested && number > this.#last) {
      this.#last = number
      this.#way = 0
    }
    this.#rested = false
    if (this.#way < 1) this.#raise(input, output)
    else for (let at = 0; at < input.length; at++) output[at]?.set(input[at]!)
  }

  #raise(input: readonly Float32Array[], output: readonly Float32Array[]): void {
    const frames = input[0]?.length ?? 0
    for (let frame = 0; frame < frames; frame++) {
      const begun = this.#way > 0 || input.some((channel) => channel[frame] !== 0)
      if (begun) this.#way = Math.min(1, this.#way + this.#step)
      // Soft at first: where the rate of a file is converted, a faint ringing comes before its sound.
      const level = this.#way * this.#way * (3 - 2 * this.#way)
      input.forEach((channel, at) => {
        const into = output[at]
        if (into) into[frame] = channel[frame]! * level
      })
    }
  }
}

const isSilent = (channel: Float32Array) => channel.every((sample) => sample === 0)
