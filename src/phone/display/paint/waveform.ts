import { clamp, unlessSame } from '#shared/values'
import { find } from '../../common/dom'
import type { DisplayPage } from '../page'
import { type Colors, readColors, sharpCanvas } from './canvas'
import type { Painter } from './loop'

const FULLNESS = 0.44
const PLAYHEAD_WIDTH = 1.5
/** A page that slept may have lost what it had drawn. */
const SLEPT_MS = 250

/** The whole file with what was played of it. It is drawn anew only when there is something new to see. */
export function waveformPainter(page: DisplayPage): Painter {
  const canvas = find<HTMLCanvasElement>('#waveform')
  let peaks: readonly number[] = []
  let outline = new Path2D()
  let outlined = ''
  let colors = readColors()
  let drawn = ''

  return ({ frame, position, passed }) => {
    if (page.shown !== 'monitor' || canvas.closest('[data-notice="true"]')) return
    const context = sharpCanvas(canvas)
    if (!context) return
    const { width, height } = canvas
    const before = peaks
    peaks = unlessSame(peaks, frame?.waveform ?? [])
    const size = `${width} ${height}`
    if (peaks !== before || size !== outlined) {
      outlined = size
      outline = outlineOf(peaks, width, height)
      drawn = ''
    }
    const progress = clamp(position / Math.max(0.001, frame?.duration ?? 0), 0, 1)
    const key = `${progress} ${page.theme}`
    if (key === drawn && passed <= SLEPT_MS) return
    if (!drawn.endsWith(page.theme)) colors = readColors()
    drawn = key
    draw(context, outline, progress, colors)
  }
}

/** Quiet parts are drawn higher than they are, or nothing would be seen of them. */
function outlineOf(peaks: readonly number[], width: number, height: number): Path2D {
  const outline = new Path2D()
  const middle = height / 2
  const x = (at: number) => ((at + 0.5) / peaks.length) * width
  const rise = (peak: number) => clamp(peak, 0, 1) ** 0.7 * height * FULLNESS
  outline.moveTo(0, middle)
  for (let at = 0; at < peaks.length; at++) outline.lineTo(x(at), middle - rise(peaks[at]!))
  for (let at = peaks.length - 1; at >= 0; at--) outline.lineTo(x(at), middle + rise(peaks[at]!))
  outline.closePath()
  return outline
}

function draw(context: CanvasRenderingContext2D, outline: Path2D, progress: number, colors: Colors): void {
  const { width, height } = context.canvas
  const played = progress * width
  context.clearRect(0, 0, width, height)
  context.fillStyle = colors.wave
  context.fill(outline)
  context.save()
  context.beginPath()
  context.rect(0, 0, played, height)
  context.clip()
  context.fillStyle = colors.accent
  context.fill(outline)
  context.restore()
  context.fillStyle = colors.accent
  context.fillRect(played - PLAYHEAD_WIDTH / 2, 0, PLAYHEAD_WIDTH, height)
  context.fillStyle = colors.line
  context.fillRect(0, height / 2 - 0.3, width, 0.6)
}
