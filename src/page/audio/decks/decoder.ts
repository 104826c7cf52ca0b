import type { Track } from '#shared/show/records'
import type { AudioHost } from '../../env'
import { attempt, disconnectAll } from '../graph'
import { applyDecoderSettings } from './gain'

/** Sound waits this long in front of the envelope: what a decoder gave before it was stopped can still fade. */
export const HELD_SECONDS = 0.004

/** The file with its way into the deck: at any time, one of them is heard. */
export interface Decoder {
  readonly audio: HTMLAudioElement
  /** Seconds of the card's file. */
  readonly position: number
  /** How often a loop has turned since the decoder was last moved. */
  readonly pass: number
  /** Seconds of the file that were played since then; negative while it still stands at its old place. */
  readonly played: number
  moveTo(position: number): void
  /** Takes it apart; its element has to be silent. */
  disconnect(): void
}

export interface DecoderOptions {
  readonly audio: AudioHost
  readonly context: AudioContext
  readonly into: AudioNode
  readonly track: Track & { readonly src: string }
  /** Where it waits, in seconds of the card's file. */
  readonly position: number
}

/** Opens a card's file, silent and idle. Throws when it can't be wired. */
export function createDecoder({ audio: host, context, into, track, position }: DecoderOptions): Decoder {
  const audio = host.newMedia(track.src)
  applyDecoderSettings(audio, track)
  audio.preload = 'auto'
  audio.volume = 1
  const source = context.createMediaElementSource(audio)
  const held = context.createDelay(2 * HELD_SECONDS)
  // Whole frames, or each sample would be blended with its neighbour.
  held.delayTime.value = Math.round(HELD_SECONDS * context.sampleRate) / context.sampleRate
  const disconnect = () => disconnectAll([source, held])
  try {
    source.connect(held).connect(into)
  } catch (error) {
    disconnect()
    throw error
  }
  let movedTo = position
  const moveTo = (next: number) => {
    movedTo = next
    audio.currentTime = next
  }
  moveTo(position)
  return {
    audio,
    get position() {
      return audio.currentTime
    },
    pass: 0,
    get played() {
      return audio.currentTime - movedTo
    },
    moveTo,
    disconnect,
  }
}

const MEDIA_HANDLERS = [
  'ontimeupdate',
  'onplaying',
  'onpause',
  'onended',
  'onerror',
  'onstalled',
  'oncanplay',
  'onwaiting',
  'onseeked',
  'onseeking',
] as const

/** Ends a media element for good: nobody hears of it any more, and it drops its file and its download. */
export function releaseMedia(audio: HTMLAudioElement): void {
  for (const handler of MEDIA_HANDLERS) audio[handler] = null
  attempt(() => audio.pause())
  attempt(() => audio.removeAttribute('src'))
  // Without a source, loading again makes the element let go.
  attempt(() => audio.load())
}
