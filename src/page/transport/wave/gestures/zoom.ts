import { pageBlocks } from '../../../keyboard/page-blocks'
import { scaleWaveformAmplitude, scaleWaveformViewport, waveformWheelFactor } from '../viewport'
import type { PointerPreview } from './pointer-preview'
import { cardOf, freshView, isInside, type Stage, waveformBox } from './stage'

const KEY_STEP = 1.5

export type ZoomAxis = 'time' | 'amplitude'

interface ZoomHost {
  stage: Stage
  preview: PointerPreview
  /** A gesture holds the waveform: it must not move under the hand. */
  busy(): boolean
  /** Everything the hand does ends, and the pointer is forgotten. */
  letGo(): void
}

/** Stretches the waveform in time and height. Neither sound nor position hear of it. */
export function createZoom({ stage, preview, busy, letGo }: ZoomHost) {
  /** Every step counts at once, so that the next one and the pointer's time start from it. */
  function scale(factor: number, axis: ZoomAxis): void {
    const card = cardOf(stage)
    if (!card || busy()) return
    const { viewport, verticalScale } = stage.view
    if (axis === 'amplitude') {
      stage.change({ verticalScale: scaleWaveformAmplitude(verticalScale, factor) })
    } else {
      const anchor = preview.location?.ratio ?? stage.playhead() / card.duration
      stage.change({ viewport: scaleWaveformViewport(viewport, factor, anchor, card.duration) })
    }
    preview.refresh()
  }

  return {
    wheel(event: WheelEvent, frame: HTMLElement): void {
      const { dialog, menu, dismissable } = pageBlocks(stage.page)
      if (!cardOf(stage) || busy() || dialog || menu || dismissable) return
      if (event.altKey || event.metaKey || event.shiftKey === event.ctrlKey) return
      const factor = waveformWheelFactor(event)
      if (factor === 1 || !isInside(waveformBox(frame), event)) return
      event.preventDefault()
      event.stopPropagation()
      preview.follow(event, frame)
      scale(factor, event.ctrlKey ? 'amplitude' : 'time')
    },

    /** A key: 1 zooms in, -1 out. */
    step(direction: unknown, axis: ZoomAxis): void {
      if (direction === 1) scale(KEY_STEP, axis)
      if (direction === -1) scale(1 / KEY_STEP, axis)
    },

    reset(): void {
      letGo()
      stage.change(freshView(stage.view.trackId))
    },
  }
}
