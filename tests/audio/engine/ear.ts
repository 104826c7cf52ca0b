/** Tells when the first sample comes by that is not silence. */
const PROCESSOR = `registerProcessor('ear', class extends AudioWorkletProcessor {
  constructor() {
    super()
    this.listens = false
    this.port.onmessage = () => { this.listens = true }
  }
  process([input]) {
    const at = this.listens && input[0] ? input[0].findIndex((sample) => sample !== 0) : -1
    if (at >= 0) {
      this.listens = false
      this.port.postMessage(currentFrame + at)
    }
    return true
  }
})`

export interface Ear {
  readonly input: AudioNode
  /** Milliseconds of the audio clock from the call of `start` to the first sample. */
  delayOf(start: () => Promise<unknown>): Promise<number>
}

export async function createEar(context: AudioContext): Promise<Ear> {
  const address = URL.createObjectURL(new Blob([PROCESSOR], { type: 'text/javascript' }))
  await context.audioWorklet.addModule(address)
  const input = new AudioWorkletNode(context, 'ear')
  input.connect(context.destination)
  return {
    input,
    async delayOf(start) {
      const heard = new Promise<number>((resolve) => {
        input.port.onmessage = ({ data }) => resolve(data / context.sampleRate)
      })
      input.port.postMessage('listen')
      const called = context.currentTime
      await start()
      return ((await heard) - called) * 1000
    },
  }
}
