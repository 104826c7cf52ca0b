import type { LtcInputOptions } from '#shared/timecode/worklets'
import { LtcDecoder } from './ltc/decoder'

/** Its output stays silent: timecode is never heard. */
class OmbrixLtcDecoder extends AudioWorkletProcessor {
  readonly #decoder: LtcDecoder
  readonly #channel: number

  constructor(options: { processorOptions?: object }) {
    super()
    const { fps, channel } = options.processorOptions as LtcInputOptions
    this.#channel = channel
    this.#decoder = new LtcDecoder(sampleRate, fps, (report) => this.port.postMessage(report))
  }

  process(inputs: Float32Array[][]): boolean {
    const input = inputs[0]?.[this.#channel]
    if (input) this.#decoder.process(input, currentFrame)
    return true
  }
}

registerProcessor('ombrix-ltc-decoder', OmbrixLtcDecoder)
