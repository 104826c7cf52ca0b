import { Rise } from './rise/rise'

class OmbrixRiseProcessor extends AudioWorkletProcessor {
  static readonly parameterDescriptors = [{ name: 'number', defaultValue: 0 }]
  readonly #rise = new Rise(sampleRate)
  #nextFrame = 0

  process(inputs: Float32Array[][], outputs: Float32Array[][], parameters: Record<string, Float32Array>) {
    const output = outputs[0] ?? []
    // The browser leaves a silent stage out.
    if (currentFrame !== this.#nextFrame) this.#rise.rest()
    this.#nextFrame = currentFrame + (output[0]?.length ?? 0)
    // A change may take effect a frame late.
    this.#rise.process(inputs[0] ?? [], output, parameters.number?.at(-1) ?? 0)
    return true
  }
}

registerProcessor('ombrix-rise', OmbrixRiseProcessor)
