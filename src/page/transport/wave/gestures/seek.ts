/*
 * Turns presses, moves and releases on the waveform into seeks, and marker gestures into markers.
 * A press stores one held gesture, moves advance its position, and the release clamps the final
 * ratio between the cue points and hands it to onSeek if the press lasted long enough. Shorter
 * presses are only reported as clicks or taps, and a pair of those seeks as well. The preview
 * reads the held state for its lens, and drop is what empties that state, together with its timer,
 * its overlay watch and the pointer capture.
 */
import { isWaveformMarkerGesture } from '#shared/keyboard/shortcuts'
import type { Stop } from '#shared/scope'
import { PLAYHEAD_REACH } from '../stage-drawing'
import { advanceWaveformDrag, type DragPosition, viewRatio } from '../viewport'
import type { Clicks } from './clicks'
import type { PointerPreview } from './pointer-preview'
import {
  cardOf,
  cardRatio,
  clampSeek,
  isBlocked,
  isInside,
  type Stage,
  type StageCard,
  visibleDuration,
  waveformBox,
} from './stage'

/** What the gestures read of a pointer event; React's own will do. */
export type Press = Pick<
  PointerEvent,
  | 'pointerId'
  | 'pointerType'
  | 'isPrimary'
  | 'button'
  | 'buttons'
  | 'clientX'
  | 'clientY'
  | 'ctrlKey'
  | 'metaKey'
  | 'altKey'
  | 'shiftKey'
  | 'preventDefault'
  | 'stopPropagation'
> & { readonly currentTarget: HTMLElement }

/** A slip of the hand must not cost the hall its music: only a press this long seeks. */
const SEEK_HOLD_MS = 350
/**
 * Pixels to either side of the playhead within which a finger takes hold of it; other pointers get
 * PLAYHEAD_REACH.
 */
const TOUCH_REACH = 18
/**
 * Distance from the starting point at which a press becomes a drag: 5 pixels may still be a click,
 * 6 may not.
 */
const DRAG_PIXELS = 6

interface HeldSeek {
  readonly pointerId: number
  readonly startedAt: number
  readonly startX: number
  readonly trackId: string
  readonly frame: HTMLElement
  /** The press took hold of the playhead: it moves with the pointer, and need not lie under it. */
  readonly canDrag: boolean
  /** Ends the hold timer and the watch over what may open. */
  readonly stop: Stop
  /**
   * The pointer's x and the time reached there. The next step is measured from this pair, so both
   * are replaced together.
   */
  position: DragPosition
  dragging: boolean
  /** Held long enough: the release seeks. */
  ready: boolean
  fine: boolean
}

export interface SeekHost {
  stage: Stage
  preview: PointerPreview
  clicks: Clicks
  /** Ends whatever the hand does, or only what this pointer does. */
  cancel(pointerId?: number): void
  /** Ends the gesture when something opens over the window. */
  watchOverlays(): Stop
}

export function createSeek({ stage, preview, clicks, cancel, watchOverlays }: SeekHost) {
  let held: HeldSeek | null = null

  function seekAt(x: number, frame: HTMLElement): void {
    if (cardOf(stage)) stage.inputs.onSeek(clampSeek(stage, cardRatio(stage, x, waveformBox(frame))))
  }

  /** Where a grabbed playhead stands once the pointer is there. */
  function dragged(seek: HeldSeek, card: StageCard, x: number, fine: boolean, { width }: DOMRect): number {
    const seconds = advanceWaveformDrag(seek.position, x, visibleDuration(stage, card), width, fine)
    return clampSeek(stage, seconds / card.duration)
  }

  function grabs({ clientX, pointerType }: Press, card: StageCard, box: DOMRect): boolean {
    // In a zoomed view the playhead may lie outside the viewport. Its place is then below 0 or
    // above 1, and it cannot be grabbed, not even from just inside the edge.
    const place = viewRatio(stage.playhead() / card.duration, stage.view.viewport)
    const reach = pointerType === 'touch' ? TOUCH_REACH : PLAYHEAD_REACH
    return place >= 0 && place <= 1 && Math.abs(clientX - (box.left + place * box.width)) <= reach
  }

  function markAt(event: Press): void {
    event.preventDefault()
    event.stopPropagation()
    clicks.suppress()
    const { track, showLocked, onAddMarker } = stage.inputs
    // The press has just called preview.follow, so this is the place of the same event; outside
    // the waveform it is null and no marker is set.
    const { location } = preview
    if (track && location && !showLocked) onAddMarker?.(track.id, location.ratio * track.duration)
  }

  function drop(): void {
    if (!held) return
    const { frame, pointerId, stop } = held
    // Emptied before the rest is undone, so that a call coming back here finds nothing left to
    // drop.
    held = null
    stop()
    stage.change({ seeking: false })
    if (frame.hasPointerCapture(pointerId)) frame.releasePointerCapture(pointerId)
  }

  return {
    /** Lets go without a seek. */
    drop,

    get held(): Readonly<HeldSeek> | null {
      return held
    },

    press(event: Press) {
      const card = cardOf(stage)
      if (!card || !event.isPrimary || event.button !== 0 || isBlocked(stage)) return
      if (clicks.belongToMarker) {
        event.preventDefault()
        event.stopPropagation()
        return
      }
      // Whatever is still held ends first; replacing it below would leave its timer and watch
      // running.
      cancel()
      const frame = event.currentTarget
      preview.follow(event, frame)
      if (isWaveformMarkerGesture(event, stage.platform)) return markAt(event)
      const box = waveformBox(frame)
      if (!isInside(box, event)) return
      const { pointerId, clientX } = event
      const canDrag = grabs(event, card, box)
      // A grabbed playhead starts from its own time: on 1000 pixels for 100 s, a press at 508 with
      // the playhead at 50 s starts from 50, not 50.8.
      const seconds = canDrag
        ? stage.playhead()
        : clampSeek(stage, cardRatio(stage, clientX, box)) * card.duration
      const stopTimer = stage.env.timer(SEEK_HOLD_MS, () => {
        if (isBlocked(stage)) return cancel(pointerId)
        if (held) held.ready = true
        stage.change({ seeking: true })
        preview.refresh()
      })
      const unwatch = watchOverlays()
      const stop = () => {
        stopTimer()
        unwatch()
      }
      held = {
        ...{ pointerId, startedAt: stage.env.now(), startX: clientX, trackId: card.id, frame, canDrag },
        ...{ stop, position: { x: clientX, seconds }, dragging: false, ready: false, fine: false },
      }
      // Moves outside the frame still arrive here, which is how move notices that the pointer left
      // the waveform.
      frame.setPointerCapture(pointerId)
    },

    move(event: Press) {
      if (event.pointerType !== 'touch' || held) preview.follow(event, event.currentTarget)
      if (held?.pointerId !== event.pointerId) return
      const card = cardOf(stage)
      const box = waveformBox(held.frame)
      const going = (event.buttons & 1) === 1 && card?.id === held.trackId && !isBlocked(stage)
      if (!going || !isInside(box, event)) return cancel(event.pointerId)
      const x = event.clientX
      // Stays set once reached, so a return to the starting point does not make a click of the
      // drag.
      held.dragging ||= Math.abs(x - held.startX) >= DRAG_PIXELS
      if (held.dragging) clicks.forget()
      event.preventDefault()
      // The position still stands at the press, so the pixels before the threshold are counted as
      // soon as it is crossed.
      if (held.canDrag && !held.dragging) return
      held.fine = held.canDrag && (event.ctrlKey || event.metaKey)
      const ratio = held.canDrag
        ? dragged(held, card, x, held.fine, box)
        : clampSeek(stage, cardRatio(stage, x, box))
      // The clamped time is stored with the new x. With the cue out at 90 s, a drag far beyond
      // stays at 90, and the first pixels back already move it.
      held.position = { x, seconds: ratio * card.duration }
    },

    release(event: Press): void {
      const seek = held
      if (seek?.pointerId !== event.pointerId) return
      const card = cardOf(stage)
      const { frame } = seek
      const box = waveformBox(frame)
      const valid =
        card?.id === seek.trackId &&
        event.button === 0 &&
        frame.isConnected &&
        isInside(box, event) &&
        !isBlocked(stage)
      const x = event.clientX
      // Measured by the clock and not by the ready flag, so a timer that fires late does not turn
      // a long press into a click.
      if (valid && stage.env.now() - seek.startedAt >= SEEK_HOLD_MS) {
        const grabbed = seek.canDrag && seek.dragging
        const fine = event.ctrlKey || event.metaKey
        const ratio = grabbed ? dragged(seek, card, x, fine, box) : clampSeek(stage, cardRatio(stage, x, box))
        stage.inputs.onSeek(ratio)
        clicks.suppress()
      } else if (!valid || seek.dragging) {
        clicks.suppress()
      } else if (event.pointerType === 'touch') {
        // Only the tap that completes a pair seeks, to the place of that last tap.
        if (clicks.tapped(x, seek.trackId)) seekAt(x, frame)
      } else if (event.pointerType === 'mouse') {
        clicks.clicked(x, seek.trackId)
      }
      drop()
      if (valid) preview.follow(event, frame)
      else preview.clear()
    },

    doubleClick(event: Omit<Press, 'pointerId' | 'pointerType' | 'isPrimary'>): void {
      const frame = event.currentTarget
      const marks = isWaveformMarkerGesture(event, stage.platform)
      if (!cardOf(stage) || marks || event.button !== 0 || clicks.suppressed || isBlocked(stage)) return
      if (!isInside(waveformBox(frame), event)) return
      seekAt(event.clientX, frame)
      preview.follow(event, frame)
    },
  }
}

export type Seek = ReturnType<typeof createSeek>
