import { trackRatio } from '../viewport'
import type { CueGrips } from './cue-grips'
import type { Seek } from './seek'
import {
  type At,
  cardOf,
  cardRatio,
  clampSeek,
  isInside,
  type PointerLocation,
  type Stage,
  type StageLens,
  waveformBox,
} from './stage'

interface Hand {
  readonly seek: Pick<Seek, 'held'>
  readonly grips: Pick<CueGrips, 'held'>
}

/**
 * Time, line and lens under the pointer. They are worked out once for each drawing, with the newest
 * pointer, however many events came.
 */
export function createPointerPreview(stage: Stage, hand: () => Hand) {
  let location: PointerLocation | null = null
  let stale = false

  function locate(at: At, frame: Element): PointerLocation | null {
    const box = waveformBox(frame)
    const card = cardOf(stage)
    if (!card || !isInside(box, at)) return null
    return {
      ratio: cardRatio(stage, at.clientX, box),
      x: at.clientX - box.left,
      width: Math.max(1, box.width),
      trackId: card.id,
    }
  }

  function lensAt({ ratio }: PointerLocation, duration: number): StageLens {
    const grip = hand().grips.held
    const seek = hand().seek.held
    const lens = { seconds: ratio * duration, ratio }
    if (grip) return { ...lens, mode: grip.kind, labelSeconds: grip.position.seconds, fine: grip.fine }
    if (!seek?.ready) return { ...lens, mode: 'hover', labelSeconds: null, fine: false }
    const dragged = seek.canDrag && seek.dragging
    const labelSeconds = dragged ? seek.position.seconds : clampSeek(stage, ratio) * duration
    return { ...lens, mode: 'seek', labelSeconds, fine: seek.fine }
  }

  function refresh(): void {
    stale = true
    stage.change({})
  }

  return {
    /** Where the pointer was last, on this card. */
    get location(): PointerLocation | null {
      return location?.trackId === stage.inputs.track?.id ? location : null
    },
    follow(at: At, frame: Element): void {
      // Measured with the event: within a frame, what was written before would have to be laid out first.
      location = locate(at, frame)
      refresh()
    },
    /** Something else than the pointer changed what lies under it. */
    refresh,
    /** Called before each drawing. */
    update() {
      if (!stale) return
      stale = false
      const card = cardOf(stage)
      if (!card || location?.trackId !== card.id) return stage.change({ hover: null, lens: null })
      // The waveform may have been zoomed under a resting pointer.
      location = { ...location, ratio: trackRatio(location.x / location.width, stage.view.viewport) }
      stage.change({ hover: location, lens: lensAt(location, card.duration) })
    },
    clear(): void {
      stale = false
      stage.change({ hover: null, lens: null })
    },
    forget(): void {
      location = null
    },
  }
}

export type PointerPreview = ReturnType<typeof createPointerPreview>
