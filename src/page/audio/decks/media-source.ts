import type { AudioHost } from '../../env'
import { attempt, disconnectAll } from '../graph'
import { setParam } from '../params'
import { loadWorklet } from '../worklets'

const RISE_PROCESSOR = 'ombrix-rise'
const RISE_MODULE = '/audio/rise-worklet.js'

/** Has the audio thread ready for sounds that rise; without it, they begin as they are. */
export const loadRise = (context: BaseAudioContext): void => {
  loadWorklet(context, RISE_MODULE).catch(() => {})
}

/** A media element and its stages in the graph: it has one source for life, in one context. */
export class MediaSource {
  readonly audio: HTMLAudioElement
  readonly #host: AudioHost
  readonly #source: AudioNode
  #rise: AudioWorkletNode | null = null
  /** Counts the sounds that were to rise. */
  #rises = 0
  #next: AudioNode | null = null

  constructor(host: AudioHost, context: BaseAudioContext, address: string) {
    this.#host = host
    this.audio = host.newMedia(address)
    this.#source = (context as AudioContext).createMediaElementSource(this.audio)
  }

  get context(): BaseAudioContext {
    return this.#source.context
  }

  /** Answers the next stage. */
  connect<Next extends AudioNode>(next: Next): Next {
    this.#next = next
    if (this.#rise) this.#source.connect(this.#rise).connect(next)
    else this.#source.connect(next)
    return next
  }

  disconnect(): void {
    this.#next = null
    disconnectAll(this.#rise ? [this.#source, this.#rise] : [this.#source])
  }

  /**
   * Whether the next sound after a silence rises, wherever in a wave it begins: only the audio thread knows its first
   * sample. To be switched on in silence.
   */
  setRise(on: boolean): void {
    if (on && !this.#rise) this.#addRise()
    if (on) this.#rises += 1
    const number = this.#rise?.parameters.get('number')
    if (number) setParam(number, on ? this.#rises : 0, this.context.currentTime)
  }

  #addRise(): void {
    attempt(() => {
      const rise = this.#host.newWorklet(this.context, RISE_PROCESSOR, { channelCountMode: 'max' })
      rise.onprocessorerror = () => this.#reconnect(null)
      this.#reconnect(rise)
    })
  }

  #reconnect(rise: AudioWorkletNode | null): void {
    const next = this.#next
    this.disconnect()
    this.#rise = rise
    if (next) this.connect(next)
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

/** For an element without a file, whose source is connected to nothing. */
export function returnMediaSource(source: MediaSource): void {
  const others = idle.get(source.context)
  if (others) others.push(source)
  else idle.set(source.context, [source])
}
