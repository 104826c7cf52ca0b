import { clamp, unlessSame } from '#shared/values'
import { find } from '../../common/dom'
import type { DisplayPage } from '../page'
import { type Colors, readColors, sharpCanvas } from './canvas'
import type { Painter } from './loop'

const FULLNESS = 0.44
const PLAYHEAD_WIDTH = 1.5
const LINE_WIDTH = 0.6
/** A page that slept may have lost what it had drawn. */
const SLEPT_MS = 250

/** The whole file with what was played of it. It is drawn anew only when there is something new to see. */
export function waveformPainter(page: DisplayPage): Painter {
  const canvas = find<HTMLCanvasElement>('#waveform')
  const surface = sharpCanvas(canvas)
  let peaks: readonly number[] = []
  let pictures: Pictures | null = null
  let drawn = -1

  return ({ frame, position, passed }) => {
    if (page.shown !== 'monitor' || canvas.closest('[data-notice="true"]')) return
    const context = surface()
    if (!context) return
    const before = peaks
    peaks = unlessSame(peaks, frame?.waveform ?? [])
    const key = [canvas.width, canvas.height, page.theme].join(' ')
    if (pictures?.key !== key || peaks !== before) {
      pictures = drawPictures(key, peaks, canvas, readColors())
      drawn = -1
    }
    const progress = clamp(position / Math.max(0.001, frame?.duration ?? 0), 0, 1)
    if (progress === drawn && passed <= SLEPT_MS) return
    drawn = progress
    draw(context, pictures, progress)
  }
}

/** The waveform in both colours: filling its outline many times a second is too much for a small phone. */
interface Pictures {
  readonly key: string
  readonly colors: Colors
  readonly silent: HTMLCanvasElement
  readonly played: HTMLCanvasElement
}

function drawPictures(
  key: string,
  peaks: readonly number[],
  { width, height }: HTMLCanvasElement,
  colors: Colors,
): Pictures {
  const picture = (color: string) => {
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')
    if (context) {
      context.fillStyle = color
      context.fill(outlineOf(peaks, width, height))
    }
    return canvas
  }
  return { key, colors, silent: picture(colors.wave), played: picture(colors.accent) }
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

function draw(
  context: CanvasRenderingContext2D,
  { colors, silent, played }: Pictures,
  progress: number,
): void {
  const { width, height } = context.canvas
  const at = Math.round(progress * width)
  context.clearRect(0, 0, width, height)
  context.drawImage(silent, 0, 0)
  if (at > 0) context.drawImage(played, 0, 0, at, height, 0, 0, at, height)
  context.fillStyle = colors.accent
  context.fillRect(progress * width - PLAYHEAD_WIDTH / 2, 0, PLAYHEAD_WIDTH, height)
  context.fillStyle = colors.line
  context.fillRect(0, (height - LINE_WIDTH) / 2, width, LINE_WIDTH)
}
