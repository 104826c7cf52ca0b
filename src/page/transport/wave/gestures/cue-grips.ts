/*
 * Moves the in and out points by pointer and by key. A press on a grip creates the one held
 * record, moves turn pixels into seconds and send each clamped value to onCueRange, and release or
 * loss of the pointer goes through the host's cancel. Cleaning up is the work of drop, which
 * undoes what the press began. Keys need no held record and send their value at once. Both ways
 * ask again before each change whether the card may be edited.
 */
import type { Stop } from '#shared/scope'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { clampCuePoint } from '#shared/show/markers/markers'
import { byClass, CLASS } from '../../../marks'
import { advanceWaveformDrag, type DragPosition } from '../viewport'
import type { Press, SeekHost } from './seek'
import { type CueKind, cardOf, type Stage, visibleDuration, waveformBox } from './stage'

const DRAG_PIXELS = 3
const STEP = 0.1
const LARGE_STEP = 1
const FINE_STEP = 0.01

interface HeldGrip {
  readonly pointerId: number
  readonly trackId: string
  readonly kind: CueKind
  /** Of the waveform when the grip was taken. */
  readonly width: number
  readonly startX: number
  readonly grip: HTMLElement
  readonly frame: HTMLElement
  readonly unwatch: Stop
  /**
   * The last x with the clamped seconds that belong to it; each step of the drag starts from here.
   */
  position: DragPosition
  dragging: boolean
  fine: boolean
}

type GripKey = Pick<
  KeyboardEvent,
  'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'preventDefault' | 'stopPropagation'
>

/** The card, when its in and out points may be moved now. Keys can come faster than it is drawn. */
function editable(stage: Stage) {
  const { showLocked, onCueRange } = stage.inputs
  const card = stage.latestTrack()
  return card && card.id === cardOf(stage)?.id && onCueRange && !showLocked ? { card, onCueRange } : null
}

/** The in and out points under the hand: the sound follows while they move. */
export function createCueGrips({ stage, preview, clicks, cancel, watchOverlays }: SeekHost) {
  let held: HeldGrip | null = null

  return {
    get held(): Readonly<HeldGrip> | null {
      return held
    },

    press(kind: CueKind, event: Press): void {
      // Comes before the checks, so even a press on a locked grip does not reach the waveform's
      // handlers above it.
      event.stopPropagation()
      const edit = editable(stage)
      if (!edit || !event.isPrimary || event.button !== 0) return
      event.preventDefault()
      const grip = event.currentTarget
      const frame = grip.closest<HTMLElement>(byClass(CLASS.stageWave))
      if (!frame) return
      // Must run before held is set, so that it ends an earlier gesture and not this one.
      // Forgetting the last click keeps a tap before this press from pairing with one after it.
      cancel()
      clicks.forget()
      const { card } = edit
      const { pointerId, clientX: x } = event
      const seconds = kind === 'in' ? cueStart(card) : cueEnd(card)
      held = {
        ...{ pointerId, trackId: card.id, kind, width: waveformBox(frame).width, startX: x, grip, frame },
        ...{ position: { x, seconds }, dragging: false, fine: event.ctrlKey || event.metaKey },
        unwatch: watchOverlays(),
      }
      stage.change({ rangeEditing: true })
      preview.follow(event, frame)
      // From here on moves come to the grip even when the pointer leaves it.
      grip.setPointerCapture(pointerId)
    },

    move(event: Press) {
      event.stopPropagation()
      if (held?.pointerId !== event.pointerId) return
      const edit = editable(stage)
      // Gives up when the main button is no longer down, when editing became locked, or when
      // another card has taken the place of the one that was pressed.
      if ((event.buttons & 1) === 0 || edit?.card.id !== held.trackId) return cancel(event.pointerId)
      event.preventDefault()
      preview.follow(event, held.frame)
      const x = event.clientX
      // Stays true once reached, so returning to the start does not freeze the point. Until then
      // position keeps the starting x, and the first real step includes those 3 pixels.
      held.dragging ||= Math.abs(x - held.startX) >= DRAG_PIXELS
      if (!held.dragging) return
      const { position, kind, width } = held
      held.fine = event.ctrlKey || event.metaKey
      const { card, onCueRange } = edit
      const wanted = advanceWaveformDrag(position, x, visibleDuration(stage, card), width, held.fine)
      const seconds = clampCuePoint(card, kind, wanted)
      // Keeps the clamped value, not the wanted one, so the next step starts at the limit and not
      // beyond it.
      held.position = { x, seconds }
      // A purely vertical move sends nothing.
      if (x !== position.x) onCueRange(card.id, kind, seconds)
    },

    /** The last move has already sent the final value. */
    end(event: Press & { readonly type: string }): void {
      event.stopPropagation()
      // Up, cancel and lost capture all arrive here; once the grip has been dropped, the later
      // ones find nothing held and stop.
      if (held?.grip !== event.currentTarget) return
      const { frame } = held
      cancel(event.pointerId)
      if (event.type === 'pointerup') preview.follow(event, frame)
    },

    key(kind: CueKind, event: GripKey): void {
      const edit = editable(stage)
      if (!edit) return
      const { card, onCueRange } = edit
      // Ctrl or Meta wins over Shift. From 12 seconds, ArrowRight gives 12.1, with Shift 13, with
      // Ctrl 12.01, each before clamping.
      const step = event.ctrlKey || event.metaKey ? FINE_STEP : event.shiftKey ? LARGE_STEP : STEP
      const now = kind === 'in' ? cueStart(card) : cueEnd(card)
      const wanted = {
        Home: 0,
        End: card.duration,
        ArrowLeft: now - step,
        ArrowDown: now - step,
        ArrowRight: now + step,
        ArrowUp: now + step,
      }[event.key]
      // Other keys pass on untouched to the rest of the page.
      if (wanted === undefined) return
      event.preventDefault()
      event.stopPropagation()
      onCueRange(card.id, kind, clampCuePoint(card, kind, wanted))
    },

    drop(): void {
      if (!held) return
      const { grip, pointerId, unwatch } = held
      // Cleared first, so the lost capture caused by the release below finds nothing held, and a
      // second drop does nothing.
      held = null
      unwatch()
      stage.change({ rangeEditing: false })
      if (grip.hasPointerCapture(pointerId)) grip.releasePointerCapture(pointerId)
    },
  }
}

export type CueGrips = ReturnType<typeof createCueGrips>
