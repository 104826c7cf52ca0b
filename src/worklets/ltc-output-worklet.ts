import type { LtcOutputOptions, LtcStarved, LtcTransport } from '#shared/timecode/worklets'
import { LtcEncoder } from './ltc/encoder'

class OmbrixLtcOutput extends AudioWorkletProcessor {
  readonly #encoder: LtcEncoder

  constructor(options: { processorOptions?: object }) {
    super()
    this.#encoder = new LtcEncoder(sampleRate, options.processorOptions as LtcOutputOptions)
    this.port.onmessage = ({ data }) => {
      const message = data as LtcTransport
      if (message.type === 'transport') this.#encoder.follow(message, currentFrame)
    }
  }

  process(_: Float32Array[][], outputs: Float32Array[][]): boolean {
    const hasStarved = this.#encoder.process(outputs[0] ?? [], currentFrame)
    if (hasStarved) this.port.postMessage({ starved: true } satisfies LtcStarved)
    return true
  }
}

registerProcessor('ombrix-ltc-output', OmbrixLtcOutput)
