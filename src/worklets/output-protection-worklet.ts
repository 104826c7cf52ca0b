/*
 * Runs the limiter on the audio thread and tells the page about it through the port. Each block of
 * the first input goes through the one OutputProtectionDSP that the processor keeps; a 'reset'
 * from the page clears it, and after 'dispose' the next block returns false, which lets the
 * browser drop the processor. Back go 'running', once, when the delay's opening silence is out,
 * and 'broken-samples'.
 */
import { OutputProtectionDSP } from './output-protection/limiter'

/** A page that knows of broken samples needs no second message for this long. */
const REPORT_EVERY_SECONDS = 0.25

class OmbrixOutputProtectionProcessor extends AudioWorkletProcessor {
  readonly #dsp: OutputProtectionDSP
  #disposed = false
  #quietFrames = 0
  /** What it gives first is the silence that its delay begins with. */
  #silentFrames: number

  constructor(options: { processorOptions?: { channelCount?: unknown } }) {
    super()
    const channels = options.processorOptions?.channelCount
    this.#dsp = new OutputProtectionDSP(sampleRate, typeof channels === 'number' ? channels : 2)
    this.#silentFrames = this.#dsp.latencyFrames
    this.port.onmessage = ({ data }) => {
      const type = (data as { type?: unknown } | null)?.type
      if (type === 'dispose') this.#disposed = true
      if (type === 'reset') this.#dsp.reset()
    }
  }

  process(inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    if (this.#disposed) return false
    const output = outputs[0]
    const frames = output?.[0]?.length
    if (!output || !frames) return true
    const broken = this.#dsp.process(inputs[0] ?? [], output, frames)
    if (this.#silentFrames > 0) {
      this.#silentFrames -= frames
      if (this.#silentFrames <= 0) this.port.postMessage({ type: 'running' })
    }
    // At 48000 Hz a report sets 12000 frames, so the next 94 blocks of 128 are not reported,
    // broken or not.
    if (this.#quietFrames > 0) this.#quietFrames -= frames
    else if (broken) {
      this.#quietFrames = REPORT_EVERY_SECONDS * sampleRate
      this.port.postMessage({ type: 'broken-samples' })
    }
    return true
  }
}

registerProcessor('ombrix-output-protection', OmbrixOutputProtectionProcessor)
