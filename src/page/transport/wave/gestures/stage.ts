import type { Track } from '#shared/show/records'
import { horizontalRatio } from '#shared/transport/pointer-ratio'
import type { OutputBus } from '../../../audio/decks/deck'
import type { PageEnv } from '../../../env'
import { pageBlocks } from '../../../keyboard/page-blocks'
import { byClass, CLASS } from '../../../marks'
import { FULL_WAVEFORM, hasLength, trackRatio, type WaveformViewport } from '../viewport'

export type CueKind = 'in' | 'out'

/** What the gestures know of the transport, and whom they tell. */
export interface StageInputs {
  readonly track: Track | null
  /** A paused position that is shown in place of the transport's. */
  readonly previewSeconds: number | null
  readonly bus: OutputBus
  /** The card whose own position is shown; null for the primary one. */
  readonly positionOf: string | null
  readonly isPlaying: boolean
  readonly hasTrack: boolean
  /** In percent of the duration. */
  readonly cueStart: number
  readonly cueEnd: number
  readonly showLocked: boolean
  onSeek(ratio: number): void
  readonly onCueRange?: ((id: string, kind: CueKind, seconds: number) => void) | undefined
  readonly onAddMarker?: ((id: string, seconds: number) => void) | undefined
}

/** Where the pointer is over the waveform. */
export interface PointerLocation {
  /** Of the whole card. */
  readonly ratio: number
  /** In pixels, from the waveform's left edge. */
  readonly x: number
  readonly width: number
  readonly trackId: string
}

export interface StageLens {
  readonly seconds: number
  readonly ratio: number
  readonly mode: 'hover' | 'seek' | CueKind
  /** The time that a running gesture has reached. */
  readonly labelSeconds: number | null
  readonly fine: boolean
}

/** Everything about one card's waveform that the hand changes; replaced by every change, never altered. */
export interface StageView {
  readonly trackId: string | null
  readonly viewport: WaveformViewport
  readonly verticalScale: number
  readonly hover: PointerLocation | null
  readonly lens: StageLens | null
  /** A release would seek. */
  readonly seeking: boolean
  /** A grip is held. */
  readonly rangeEditing: boolean
}

/** Another card, also one that was shown before, begins with all of it in view. */
export const freshView = (trackId: string | null): StageView => ({
  trackId,
  viewport: FULL_WAVEFORM,
  verticalScale: 1,
  hover: null,
  lens: null,
  seeking: false,
  rangeEditing: false,
})

export type StageCard = Track & { readonly duration: number }

export interface StageHost {
  readonly env: Pick<PageEnv, 'now' | 'timer' | 'frame'>
  readonly page: Document
  readonly platform: string
  /** The transport's card with its latest edits, which are drawn with the next frame. */
  latestTrack(): Track | null
}

/** Reading the waveform's place and the transport's state, as they are at this moment. */
export interface Stage extends StageHost {
  readonly inputs: StageInputs
  readonly view: StageView
  /** Counts at once; it is drawn with the next frame. */
  change(patch: Partial<StageView>): void
  /** The transport's published position, or the paused one. */
  playhead(): number
}

/** The card, when there is something in it to point at. */
export function cardOf({ inputs: { track } }: Stage): StageCard | null {
  return track && hasLength(track.duration) ? track : null
}

/** Something lies over the window, and the hand means that. */
export function isBlocked({ page }: Stage): boolean {
  const { dialog, menu, dismissable, notice } = pageBlocks(page)
  return dialog || menu || dismissable || notice
}

export function waveformBox(frame: Element): DOMRect {
  return (frame.querySelector(byClass(CLASS.waveform)) ?? frame).getBoundingClientRect()
}

export interface At {
  readonly clientX: number
  readonly clientY: number
}

export function isInside({ left, right, top, bottom }: DOMRect, { clientX, clientY }: At): boolean {
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
}

export const cardRatio = ({ view }: Stage, x: number, { left, width }: DOMRect) =>
  trackRatio(horizontalRatio(x, left, width), view.viewport)

/** Every seek lands where something is heard. */
export function clampSeek({ inputs: { cueStart, cueEnd } }: Stage, ratio: number): number {
  return Math.min(cueEnd / 100, Math.max(cueStart / 100, ratio))
}

export const visibleDuration = ({ view: { viewport } }: Stage, { duration }: StageCard) =>
  duration * (viewport.end - viewport.start)
