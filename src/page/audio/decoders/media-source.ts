import type { AudioHost } from '../../env'
import { attempt } from '../graph'
import { setParam } from '../params'
import { loadWorklet } from '../worklets'

const RISE_PROCESSOR = 'ombrix-rise'
const RISE_MODULE = '/audio/rise-worklet.js'

/** Has the audio thread ready for sounds that rise; without it, they begin as they are. */
export const loadRise = (context: BaseAudioContext): void => {
  loadWorklet(context, RISE_MODULE).catch(() => {})
}

/** A media element and its way into the graph: it has one source for life, in one context. */
export class MediaSource {
  readonly audio: HTMLAudioElement
  readonly output: GainNode
  readonly #host: AudioHost
  readonly #source: AudioNode
  #rise: AudioWorkletNode | null = null
  /** Counts the sounds that were to rise. */
  #rises = 0

  constructor(host: AudioHost, context: BaseAudioContext, address: string) {
    this.#host = host
    this.audio = host.newMedia(address)
    this.output = context.createGain()
    this.#source = (context as AudioContext).createMediaElementSource(this.audio)
    this.#source.connect(this.output)
  }

  /**
   * Whether the next sound after a silence rises, wherever in a wave it begins: only the audio thread knows its first
   * sample. To be switched on in silence.
   */
  setRise(on: boolean): void {
    if (on && !this.#rise) attempt(() => this.#addRise())
    if (on) this.#rises += 1
    const number = this.#rise?.parameters.get('number')
    if (number) setParam(number, on ? this.#rises : 0, this.output.context.currentTime)
  }

  #addRise(): void {
    const rise = this.#host.newWorklet(this.output.context, RISE_PROCESSOR, { channelCountMode: 'max' })
    rise.onprocessorerror = () => {
      this.#rise = null
      this.#source.disconnect()
      this.#source.connect(this.output)
    }
    this.#rise = rise
    this.#source.disconnect()
    this.#source.connect(rise).connect(this.output)
  }
}

/** The browser keeps each source as long as its context, so those of ended decoders are used again. */
const idle = new WeakMap<BaseAudioContext, MediaSource[]>()

export function takeMediaSource(host: AudioHost, context: BaseAudioContext, address: string): MediaSource {
  const used = idle.get(context)?.pop()
  if (used) {
    used.audio.src = address
    return used
  }
  return new MediaSource(host, context, address)
}

/** For an element without a file, whose output is connected to nothing. */
export function returnMediaSource(source: MediaSource): void {
  const { context } = source.output
  const others = idle.get(context)
  if (others) others.push(source)
  else idle.set(context, [source])
}
