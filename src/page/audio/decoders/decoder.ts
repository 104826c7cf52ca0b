import { safePlaybackRate } from '#shared/audio/playback-rate'
import type { Track } from '#shared/show/records'
import { clamp } from '#shared/values'
import type { AudioHost } from '../../env'
import { attempt, disconnectAll } from '../graph'
import { type LoopRange, loopAddress, passSeconds } from './loop-file'
import { type MediaSource, returnMediaSource, takeMediaSource } from './media-source'
import { reaches, type SongForm, songAddress, songFormFor } from './song-form'

/** Sound waits this long in front of the envelope: what a decoder gave before it was stopped can still fade. */
export const HELD_SECONDS = 0.004
/** A decoder that is exchanged for another one waits longer for its moment. */
const LONGEST_HELD_SECONDS = 1
/** Media elements round their times a little. */
const ROUNDING_FRAMES = 0.01

export interface DecoderOptions {
  readonly audio: AudioHost
  readonly context: BaseAudioContext
  readonly into: AudioNode
  readonly src: string
  readonly track: Track
  /** Repeats this range without end; without one, it plays the file. */
  readonly range: LoopRange | null
  /** Where it waits, in seconds of the card's file. */
  readonly position: number
}

/** Speed and pitch. */
export function applyDecoderSettings(audio: HTMLAudioElement, track: Track): void {
  audio.playbackRate = safePlaybackRate(track.playbackRate)
  audio.preservesPitch = track.preservePitch !== false
}

/** A card's file on its way into the deck, silent and idle at first. Throws when it can't be wired. */
export class Decoder {
  readonly range: LoopRange | null
  /** Lets the sound through; while another decoder still sounds, it is closed. */
  readonly gate: GainNode
  readonly #form: SongForm | null
  readonly #host: AudioHost
  readonly #context: BaseAudioContext
  #source: MediaSource | null
  #audio: HTMLAudioElement
  readonly #delay: DelayNode
  #held = 0
  /** Its own time when it was last moved. */
  #movedTo = 0
  /** The pass in which it was then. */
  #firstPass = 0

  constructor({ audio: host, context, into, src, track, range, position }: DecoderOptions) {
    this.#host = host
    this.#context = context
    this.range = range
    this.#form = range ? null : songFormFor(track, position)
    const address = range ? loopAddress(src, range) : songAddress(src, this.#form)
    const source = takeMediaSource(host, context, address)
    this.#source = source
    this.#audio = source.audio
    applyDecoderSettings(this.audio, track)
    this.audio.preload = 'auto'
    this.audio.volume = 1
    this.#delay = context.createDelay(LONGEST_HELD_SECONDS)
    this.gate = context.createGain()
    try {
      source.output.connect(this.#delay).connect(this.gate).connect(into)
    } catch (error) {
      this.release()
      this.disconnect()
      throw error
    }
    this.hold(HELD_SECONDS)
    this.moveTo(position)
  }

  get audio(): HTMLAudioElement {
    return this.#audio
  }

  /** How long its sound waits in front of the envelope. */
  get held(): number {
    return this.#held
  }

  hold(seconds: number, from = this.#context.currentTime): void {
    // Whole frames, or each sample would be blended with its neighbour.
    this.#held = Math.round(seconds * this.#context.sampleRate) / this.#context.sampleRate
    this.#delay.delayTime.cancelScheduledValues(0)
    this.#delay.delayTime.setValueAtTime(this.#held, from)
  }

  /** Its own time at the sound that is heard, as if that had been held for the usual time only. */
  get #time(): number {
    return this.audio.currentTime - (this.#held - HELD_SECONDS) * safePlaybackRate(this.audio.playbackRate)
  }

  /** Whole passes that lie before the sound that is heard. */
  get #turns(): number {
    if (!this.range) return 0
    const { first, end, sampleRate } = this.range
    return Math.max(0, Math.floor((this.#time * sampleRate + ROUNDING_FRAMES) / (end - first)))
  }

  /** Seconds of the card's file. */
  get position(): number {
    if (!this.range) return this.#time
    return this.range.start + Math.max(0, this.#time - this.#turns * passSeconds(this.range))
  }

  /** Grows with each turn of the loop, and never falls. */
  get pass(): number {
    return this.#firstPass + this.#turns
  }

  /** It goes on where another decoder has ended. */
  countFrom(pass: number): void {
    this.#firstPass = pass - this.#turns
  }

  /** Seconds that it has played since it was last moved; negative while it still stands at the old place. */
  get played(): number {
    return this.audio.currentTime - this.#movedTo
  }

  /** It can begin there, with all of its sound. */
  holds(position: number): boolean {
    if (!this.range) return this.#form === null || reaches(this.#form, position)
    const within = Math.round((position - this.range.start) * this.range.sampleRate)
    return within >= 0 && within <= this.range.end - this.range.first
  }

  /** In silence only. */
  moveTo(position: number): void {
    this.#firstPass = this.pass
    this.#movedTo = this.#timeOf(position)
    // What it gave before still fades.
    if (this.#held > HELD_SECONDS) this.hold(HELD_SECONDS, this.#context.currentTime + HELD_SECONDS)
    // One that waits there already is not disturbed: it would only sound later.
    const waits = this.audio.paused && this.audio.currentTime === this.#movedTo
    if (!waits) this.audio.currentTime = this.#movedTo
  }

  /** Whether the next sound after a silence rises, wherever in a wave it begins. To be switched on in silence. */
  setRise(on: boolean): void {
    this.#source?.setRise(on)
  }

  /** What it has given ahead of time is forgotten: it goes on with what was heard last. */
  pause(): void {
    const { position } = this
    this.audio.pause()
    if (this.#held > HELD_SECONDS) this.moveTo(position)
  }

  #timeOf(position: number): number {
    if (!this.range) return position
    const { first, end, sampleRate, start } = this.range
    // The end of one pass is the beginning of the next.
    return clamp(Math.round((position - start) * sampleRate), 0, end - first - 1) / sampleRate
  }

  /** Ends it for good: nobody hears of it any more, and it drops its file and its download. */
  release(): void {
    for (const handler of MEDIA_HANDLERS) this.audio[handler] = null
    attempt(() => this.audio.pause())
    attempt(() => this.audio.removeAttribute('src'))
    // Without a source, loading again makes the element let go.
    attempt(() => this.audio.load())
  }

  /** Takes it apart, once it is released and its last sound has faded. */
  disconnect(): void {
    const source = this.#source
    if (!source) return
    this.#source = null
    disconnectAll([source.output, this.#delay, this.gate])
    // Whoever still asks this decoder must not reach the card that gets the element next.
    this.#audio = this.#host.newMedia()
    returnMediaSource(source)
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
