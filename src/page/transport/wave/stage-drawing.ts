import { playbackSeconds } from '#shared/audio/playback-rate'
import { Scope } from '#shared/scope'
import { formatTime } from '#shared/text/time'
import { type PlaybackClock, playbackClock } from '../../audio/clock'
import { type StageWaveClock, stageWaveClock } from '../../player/decks/stage-wave-clock'
import { written } from '../../written'
import type { PointerLocation } from './gestures/stage'
import { hasLength, viewRatio, type WaveformViewport } from './viewport'

/** This near, a press takes hold of the playhead. */
export const PLAYHEAD_REACH = 10

export interface StageDrawingOptions {
  /** Wears what the styles want to know: `data-near-playhead` and `data-current-time`. */
  frame: HTMLElement
  /** The playhead, and the layer whose width it travels; none without a card. */
  playhead: HTMLElement | null
  layer: HTMLElement | null
  trackId: string | null
  duration: number
  playbackRate: number | undefined
  viewport(): WaveformViewport
  /** Where the pointer is over this card. */
  hover(): PointerLocation | null
  /** A paused position that holds the playhead. */
  previewSeconds: number | null
  isPlaying: boolean
  /** The card whose own position is shown; null for the primary one. */
  positionOf: string | null
  paintProgress(percent: number, exact: boolean): void
}

/** Writes playhead and played part from one and the same position, and only what changes. */
export function attachStageWaveDrawing(
  options: StageDrawingOptions,
  smooth: StageWaveClock = stageWaveClock,
  published: PlaybackClock = playbackClock,
) {
  const { frame, playhead, layer, trackId, duration, playbackRate, previewSeconds } = options
  const scope = new Scope()
  let travel = layer?.clientWidth ?? 0
  let seconds = 0
  let place = 0
  let painted: number | null = null
  let settled = false

  const showPlayhead = written((visibility) => {
    playhead!.style.visibility = visibility
  })
  const movePlayhead = written((transform) => {
    playhead!.style.transform = transform
  })
  const writeTime = written((text) => {
    frame.dataset.currentTime = text
  })
  const writeNear = written((near) => {
    frame.dataset.nearPlayhead = near
  })

  function refreshHover(): void {
    const pointer = options.hover()
    writeNear(String(pointer !== null && Math.abs(pointer.x - place * pointer.width) <= PLAYHEAD_REACH))
  }

  function draw(position: number | undefined, exact: boolean): void {
    if (scope.ended) return
    const known = trackId !== null && position !== undefined && Number.isFinite(position)
    seconds = known ? Math.max(0, position) : 0
    const percent = hasLength(duration) ? Math.min(100, (seconds / duration) * 100) : 0
    place = viewRatio(percent / 100, options.viewport())
    if (exact || percent !== painted) {
      options.paintProgress(percent, exact)
      settled = exact
    } else if (!settled) {
      // It stands still: what was too small to be drawn is drawn now.
      options.paintProgress(percent, true)
      settled = true
    }
    painted = percent
    if (playhead) {
      showPlayhead(place >= 0 && place <= 1 ? 'visible' : 'hidden')
      movePlayhead(`translateX(${place * travel - 1}px)`)
    }
    writeTime(formatTime(playbackSeconds(seconds, playbackRate)))
    refreshHover()
  }

  const live = () => (options.isPlaying && trackId ? smooth.read(trackId) : undefined)
  const lastPublished = () => published.getTransport(options.positionOf)

  if (layer) {
    const sizes = new ResizeObserver(() => {
      if (layer.clientWidth === travel) return
      travel = layer.clientWidth
      draw(seconds, true)
    })
    sizes.observe(layer)
    scope.add(() => sizes.disconnect())
  }
  if (trackId && previewSeconds === null) {
    if (options.isPlaying) scope.add(smooth.subscribe(trackId, (position) => draw(position, false)))
    const moved = () => {
      if (live() === undefined) draw(lastPublished(), true)
    }
    const { positionOf } = options
    scope.add(positionOf ? published.subscribeTrack(positionOf, moved) : published.subscribePrimary(moved))
  }
  draw(previewSeconds ?? live() ?? lastPublished(), true)

  return {
    refreshHover,
    /** The waveform was zoomed. */
    redraw: () => draw(seconds, true),
    dispose: () => scope.dispose(),
  }
}

export type StageDrawing = ReturnType<typeof attachStageWaveDrawing>
