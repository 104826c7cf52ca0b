import type { AudioHost } from '../../env'

/** A media element and its stage in the graph: it has one for life, in one context. */
export interface MediaSource {
  readonly audio: HTMLAudioElement
  readonly stage: AudioNode
}

/** The browser keeps each stage as long as its context, so those of ended decoders are used again. */
const idle = new WeakMap<BaseAudioContext, MediaSource[]>()

export function takeMediaSource(host: AudioHost, context: BaseAudioContext, address: string): MediaSource {
  const used = idle.get(context)?.pop()
  if (used) {
    used.audio.src = address
    return used
  }
  const audio = host.newMedia(address)
  return { audio, stage: (context as AudioContext).createMediaElementSource(audio) }
}

/** For an element without a file, whose stage is connected to nothing. */
export function returnMediaSource(source: MediaSource): void {
  const { context } = source.stage
  const others = idle.get(context)
  if (others) others.push(source)
  else idle.set(context, [source])
}
