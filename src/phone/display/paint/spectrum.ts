import { find, setText } from '../../common/dom'
import type { DisplayPage } from '../page'
import { type Colors, readColors, sharpCanvas } from './canvas'
import type { Painter } from './loop'

const BINS = 96
const FLOOR_DB = -96
const EVERY_MS = 50
const LONGEST_STEP_S = 0.1
/** It rises fast and sinks slowly, so that the eye can follow. Seconds. */
const RISE_S = 0.09
const FALL_S = 0.35

/** The spectrum of the output. Without a signal, or a connection, it sinks to the floor. */
export function spectrumPainter(page: DisplayPage): Painter {
  const surface = sharpCanvas(find('#spectrum'))
  const state = find('#spectrum-state')
  const levels = new Float32Array(BINS).fill(FLOOR_DB)
  let drawnAt = Number.NEGATIVE_INFINITY
  let theme = ''
  let colors = readColors()

  return ({ frame, isFresh, time }) => {
    if (page.shown !== 'monitor' || !page.view.preferences.spectrumVisible) return
    if (time - drawnAt < EVERY_MS) return
    const seconds = Math.min(LONGEST_STEP_S, (time - drawnAt) / 1000)
    drawnAt = time
    const hasSignal = isFresh && frame?.spectrumEnabled === true && frame.spectrumAvailable
    setText(state, frame && !frame.spectrumEnabled ? page.t('旁通') : hasSignal ? 'LIVE' : page.t('无信号'))
    const targets = hasSignal ? frame.spectrum : []
    for (let at = 0; at < BINS; at++) {
      const target = targets[at] ?? FLOOR_DB
      const level = levels[at]!
      levels[at] = level + (target - level) * (1 - Math.exp(-seconds / (target > level ? RISE_S : FALL_S)))
    }
    const context = surface()
    if (!context) return
    if (theme !== page.theme) {
      theme = page.theme
      colors = readColors()
    }
    draw(context, levels, colors)
  }
}

function draw(context: CanvasRenderingContext2D, levels: Float32Array, { accent, wave, line }: Colors): void {
  const { width, height } = context.canvas
  context.clearRect(0, 0, width, height)
  context.fillStyle = line
  for (const part of [0.25, 0.5, 0.75]) context.fillRect(0, height * part, width, 0.5)
  context.beginPath()
  for (let at = 0; at < BINS; at++) {
    const y = height - ((levels[at]! - FLOOR_DB) / -FLOOR_DB) * height * 0.95
    context.lineTo((at / (BINS - 1)) * width, y)
  }
  context.strokeStyle = accent
  context.lineWidth = 1.7
  context.stroke()
  context.lineTo(width, height)
  context.lineTo(0, height)
  context.closePath()
  const shade = context.createLinearGradient(0, 0, 0, height)
  shade.addColorStop(0, accent)
  shade.addColorStop(1, wave)
  context.fillStyle = shade
  context.globalAlpha = 0.12
  context.fill()
  context.globalAlpha = 1
}
