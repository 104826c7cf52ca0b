import type { WaveformWindow } from './time-window'
import { lensRatio, percentage, type View, viewPercent } from './waveform-geometry'

/** Moves a drawing's played part without drawing it again. */
export interface WaveformProgressHandle {
  /** `exact` also writes a change that is too small to be seen. */
  setProgress(percent: number, exact: boolean): void
}

export interface PaintedView {
  readonly view: View
  /** Frames are arriving: what is too small to be seen can wait for the next one. */
  readonly live: boolean
  readonly base: Element | null
  readonly lens: {
    readonly shape: Element
    readonly width: number
    readonly window: WaveformWindow
    readonly duration: number
  } | null
}

export interface PlayedPainter extends WaveformProgressHandle {
  /** The drawing has changed: its played parts are written anew. */
  show(next: PaintedView): void
  /** Device pixels for one unit of the drawing. */
  measured(pixelsPerUnit: number): void
}

export function createPlayedPainter(progress: number): PlayedPainter {
  let percent = percentage(progress)
  let pixels = 0
  let view: PaintedView | null = null
  const written = new WeakMap<Element, number>()

  function write(shape: Element, width: number, full: number, exact: boolean): void {
    const before = written.get(shape)
    if (before === width) return
    const seen =
      before === undefined || width === 0 || width === full || Math.abs(width - before) * pixels >= 1
    if (!exact && !seen) return
    shape.setAttribute('width', String(width))
    written.set(shape, width)
  }

  function paint(exact: boolean): void {
    if (!view) return
    const { base, lens } = view
    if (base) write(base, percentage(viewPercent(percent, view.view)), 100, exact)
    if (lens) {
      const played = lensRatio(lens.window, (percent / 100) * lens.duration)
      write(lens.shape, played * lens.width, lens.width, exact)
    }
  }

  return {
    setProgress(next, exact) {
      const to = percentage(next)
      const backwards = to < percent
      percent = to
      paint(exact || backwards || !view?.live || pixels === 0)
    },
    show(next) {
      view = next
      paint(true)
    },
    measured(pixelsPerUnit) {
      pixels = pixelsPerUnit
      paint(true)
    },
  }
}
