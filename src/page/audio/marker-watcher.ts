import type { WaveformMarkerLink } from '#shared/show/records'
import type { PageEnv } from '../env'

/** What the watcher reads and hears of a deck's media element. */
export type MarkerMedia = Pick<
  HTMLMediaElement,
  | 'currentTime'
  | 'paused'
  | 'ended'
  | 'seeking'
  | 'loop'
  | 'playbackRate'
  | 'readyState'
  | 'addEventListener'
  | 'removeEventListener'
>

export interface MarkerLinkState {
  /** The card's links as the deck plays them. */
  readonly links: readonly WaveformMarkerLink[] | undefined
  /** Effective in and out point, seconds of the file. */
  readonly cueIn: number
  readonly cueOut: number
  /** Playback is requested, and no start is pending or waiting for data. */
  readonly enabled: boolean
  /** The card may start nothing: gone, replaced, following another computer, fading out or stopping. */
  readonly blocked: boolean
}

export interface MarkerTriggerContext {
  /** The loop cycle in which the marker was passed. */
  readonly cycle: number
  /** False as soon as the trigger is no longer wanted; ask again after every wait. */
  readonly isCurrent: () => boolean
}

export interface MarkerLinkOptions {
  readonly getState: () => MarkerLinkState | null | undefined
  readonly onTrigger: (link: WaveformMarkerLink, context: MarkerTriggerContext) => void | Promise<void>
  readonly onError?: (error: unknown) => void
  readonly timer: PageEnv['timer']
}

export interface MarkerLinkPlayback {
  /** True when the next start is a fresh pass. */
  needsBegin(): boolean
  /** A fresh pass: after the start position is set, before the media plays. */
  begin(position: number): void
  /** Immediately before an explicit change of the position. */
  beforeSeek(): void
  /** At a loop boundary that the owner performs, before rewinding. */
  loop(position: number): void
  /** At a natural end, before the play request is cleared. */
  finish(): void
  /** Before a pause or a fade to pause. */
  pause(): void
  /** A stop by the operator, a replacement or a failure. */
  cancel(): void
  /** After anything in the state changed. */
  refresh(): void
  dispose(): void
}

export declare function attachMarkerLinkPlayback(
  media: MarkerMedia,
  options: MarkerLinkOptions,
): MarkerLinkPlayback
