import type { Stop } from '#shared/scope'
import type { Track } from '#shared/show/records'
import type { PageEnv } from '../../env'
import type { Decoder } from '../decoders/decoder'
import type { LoopRange } from '../decoders/loop-file'
import type { MarkerLinkPlayback } from '../marker-watcher'
import type { TrackChannelRouter } from './channel-router'

/** From this ready state on, a media element can go on playing. */
export const HAVE_FUTURE_DATA = 3

export type OutputBus = 'main' | 'monitor'

let generations = 0

/** Never the same again: a card that has got another deck meanwhile starts anew, too. */
export function nextGeneration(): number {
  generations += 1
  return generations
}

/** "rewind" returns to the in point when the stop completes, "pause" keeps the position. */
export type StopMode = 'rewind' | 'pause'

export interface StopRequest {
  mode: StopMode
  /** Output-context time at which the fade ends. */
  deadline: number
  /** Completes the stop; may be called early, when the out point comes first. */
  finish(): void
}

export interface Exchange {
  /** Nothing can prevent it but a cancellation: the sound goes on behind the end of this pass. */
  certain: boolean
  /** Where this pass ends, in seconds of the card's file. */
  readonly end: number
  /** When, in seconds of the output context. */
  turn: number
  /** The present decoder goes on. */
  cancel(): void
}

export interface SeekTransition {
  phase: 'fading-out' | 'seeking'
  /** Ends the transition without any further action. */
  cancel(): void
}

/**
 * One card's sound on its way to a bus. Positions are media seconds, lengths of ramps real seconds.
 * A deck never changes its file, but the decoder that plays it: another file gets another deck.
 */
export interface Deck {
  decoder: Decoder
  /** The decoder's element. */
  readonly audio: HTMLAudioElement
  /** Where the card is, in seconds of its file. */
  readonly position: number
  /** Grows with each turn of a loop that the page has nothing to do for. */
  readonly pass: number
  /** Puts a silent card somewhere else. */
  moveTo(position: number): void
  /** Stops the decoder, which has to be silent or about to be. */
  pause(): void
  /** Opens the card's file in another form, closed and silent. */
  open(track: Track, range: LoopRange | null, position: number): Decoder
  /** The form that the card has asked for last. */
  formWish?: { readonly range: LoopRange | null; readonly rested: boolean; readonly stop: Stop } | undefined
  /** Takes the decoder's place at the next occasion. */
  next: Decoder | null
  /** The next decoder sounds already, unheard, and takes over at the coming turn. */
  exchange?: Exchange
  /** Turns up to this pass were told. */
  knownPass: number
  /** The card ends with this pass; without end while it loops. */
  lastPass: number
  /** Up to this pass, the fades of coming passes are planned. */
  plannedPass: number | null
  /** When a pass ends, in seconds of the output context, as the media clock has told so far. */
  knownEnd: { readonly pass: number; readonly at: number } | null
  readonly envelope: GainNode
  readonly timer: PageEnv['timer']
  channelRouter?: TrackChannelRouter
  readonly outputBus: OutputBus
  readonly sourceUrl: string
  /** The latest version of the card whose file this deck plays. */
  assetTrack: Track
  loudnessEnabled: boolean
  rampTimer: Stop | null
  /** Raised by every cancellation of the envelope: a completion with an older token does nothing. */
  rampToken: number
  /** The token with which the deck was silenced last: while it holds, nothing else was planned. */
  silencedBy?: number
  isFadingOut: boolean
  /** Raised by every start, stop, failure, bus move and disposal; whoever waits compares it afterwards. */
  generation: number
  /** A start is under way. */
  pending: boolean
  /** The engine's play sequence number of the latest "playing" event. */
  order: number
  /** The operator wants this card sounding; stays true through buffering, seeks and loops. */
  playRequested: boolean
  disposed: boolean
  /** The element stalled for data while the card should sound. */
  waiting: boolean
  /** The owner's handlers on a decoder's element; it answers how to end them. */
  listen(audio: HTMLAudioElement): Stop
  stopListening: Stop
  /** The latest start began in the middle of the sound: it rises, where a cue's first sample cuts in. */
  midway: boolean
  /** Re-arms the cue-end timer; call it after a start, a jump or a change of settings. */
  armCueEnd(): void
  /** The settings key that was last applied. */
  appliedSettings: string
  markerPlayback?: MarkerLinkPlayback
  endTimer: Stop | null
  stopRequest?: StopRequest
  seekTransition?: SeekTransition
  /** The positions between which the latest fade-in rises to full gain. */
  fadeIn: { readonly from: number; readonly until: number } | null
  /** The generation whose playback was last confirmed in the card's history. */
  playedGeneration?: number
}
