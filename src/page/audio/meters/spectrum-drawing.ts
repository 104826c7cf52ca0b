import { Scope, type Stop } from '#shared/scope'
import { t } from '../../text/i18n'
import { observeAnalysisVisibility } from '../../windows/analysis-visibility'
import { onLookChange } from '../../windows/look-changes'
import type { OutputSpectrumStore, SpectrumFrame } from './analysis-store'
import { layOutSpectrum, levelToY, type SpectrumLayout, type SpectrumSize } from './spectrum-layout'

interface SpectrumOptions {
  analysis: OutputSpectrumStore
  compact: boolean
  /** The output is expected to carry sound. */
  active: boolean
  /** The analysis isn't bypassed. */
  enabled: boolean
}

interface Ground {
  readonly layout: SpectrumLayout
  readonly size: SpectrumSize
  readonly ratio: number
  readonly look: Look
  /** All bars in their full height: to take away what is too high costs a third of drawing them anew. */
  readonly bars: HTMLCanvasElement
}

interface Look {
  readonly font: string
  readonly ink: string
  readonly grid: string
  readonly accent: string
}

/** More pixels than this can't be told apart, and cost the most. */
const HIGHEST_RATIO = 2
const SIX_DIGITS = /^#[0-9a-f]{6}$/i

/** Draws the spectrum of the output into an element, frame by frame, for as long as it can be seen. */
export function attachSpectrum(element: HTMLElement, options: SpectrumOptions): Stop {
  const { analysis, compact, active, enabled } = options
  const view = element.ownerDocument.defaultView
  // Grid and names stand still below what moves, which is no larger than it must be.
  const still = element.ownerDocument.createElement('canvas')
  const moving = element.ownerDocument.createElement('canvas')
  const below = still.getContext('2d')
  const drawing = moving.getContext('2d')
  if (!view || !below || !drawing) return () => {}
  element.replaceChildren(still, moving)
  const live = active && enabled
  let frame: SpectrumFrame | null = null
  let ground: Ground | null = null

  function prepare({ sampleRate, db }: SpectrumFrame): Ground | null {
    const ratio = Math.min(HIGHEST_RATIO, view!.devicePixelRatio || 1)
    const known =
      ground?.ratio === ratio && ground.size.sampleRate === sampleRate && ground.size.bands === db.length
    if (known) return ground
    const { clientWidth: width, clientHeight: height } = element
    if (width < 2 || height < 2) return null

    const style = view!.getComputedStyle(element)
    const own = (name: string) => style.getPropertyValue(name).trim()
    const scale = Number(own('--scale')) || 1
    const size = { width, height, sampleRate, bands: db.length, compact, scale }
    const layout = layOutSpectrum(size)
    const { left, top } = layout.plot
    const look = {
      font: `${style.fontSize} ${style.fontFamily}`,
      ink: own('--spectrum-ink') || '#80988d',
      grid: own('--spectrum-grid') || '#72998725',
      accent: SIX_DIGITS.test(own('--spectrum-accent')) ? own('--spectrum-accent') : '#79cdb8',
    }
    place(still, { left: 0, top: 0, right: width, bottom: height }, ratio)
    place(moving, layout.plot, ratio)
    below!.setTransform(ratio, 0, 0, ratio, 0, 0)
    drawGrid(below!, layout, look)
    drawLabels(below!, layout, look)
    drawing!.setTransform(ratio, 0, 0, ratio, -left * ratio, -top * ratio)
    const bars = moving.cloneNode() as HTMLCanvasElement
    const whole = bars.getContext('2d')!
    whole.setTransform(ratio, 0, 0, ratio, -left * ratio, -top * ratio)
    drawFullBars(whole, layout, look)
    return { layout, size, ratio, look, bars }
  }

  function paint(next: SpectrumFrame): void {
    frame = next
    ground = prepare(next)
    if (!ground) return
    const { layout, look } = ground
    if (live && next.available) {
      drawBars(drawing!, ground, next.db)
      drawCrest(drawing!, layout, look, next.db)
      return
    }
    const { left, top, right, bottom } = layout.plot
    drawing!.clearRect(left, top, right - left, bottom - top)
    drawing!.font = look.font
    drawing!.fillStyle = look.ink
    drawing!.textAlign = 'center'
    const message = t(enabled ? '等待音频输出' : '频谱已旁通 · 音频继续输出')
    drawing!.fillText(message, (left + right) / 2, (top + bottom) / 2)
  }

  const scope = new Scope()
  const subscription = analysis.subscribe(paint, false)
  scope.add(() => subscription.dispose())
  const visibility = observeAnalysisVisibility(element, subscription.setActive, live)
  scope.add(() => visibility.dispose())
  scope.add(
    onLookChange(element, () => {
      ground = null
      // What shows no sound gets no frames that would paint it anew.
      if (frame && (visibility.visible() || !live)) paint(frame)
    }),
  )
  scope.add(() => element.replaceChildren())
  return () => scope.dispose()
}

/** Gives a canvas its place in the element; its own size is in device pixels. */
function place(
  canvas: HTMLCanvasElement,
  { left, top, right, bottom }: SpectrumLayout['plot'],
  ratio: number,
) {
  const [width, height] = [right - left, bottom - top]
  Object.assign(canvas, { width: Math.round(width * ratio), height: Math.round(height * ratio) })
  const box = {
    position: 'absolute',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
  }
  Object.assign(canvas.style, box)
}

type Drawing = CanvasRenderingContext2D

function drawLabels(on: Drawing, { labels }: SpectrumLayout, { font, ink }: Look): void {
  on.font = font
  on.fillStyle = ink
  for (const { text, x, y, align } of labels) {
    on.textAlign = align
    on.fillText(text, x, y)
  }
}

function drawGrid(on: Drawing, { lines }: SpectrumLayout, { grid }: Look): void {
  on.fillStyle = grid
  for (const [fromX, fromY, toX, toY] of lines) on.fillRect(fromX, fromY, toX - fromX || 1, toY - fromY || 1)
}

function drawFullBars(on: Drawing, { plot, bars, barWidth }: SpectrumLayout, { accent }: Look): void {
  const { top, bottom } = plot
  const paler = on.createLinearGradient(0, top, 0, bottom)
  paler.addColorStop(0, accent)
  paler.addColorStop(0.55, accent)
  paler.addColorStop(1, `${accent}28`)
  on.fillStyle = paler
  for (const x of bars) on.fillRect(x, top, barWidth, bottom - top)
}

/** Takes away what is too high, as one shape in whole pixels of the screen: a rectangle for each bar would cost more. */
function drawBars(on: Drawing, { layout: { plot }, ratio, bars }: Ground, db: Float32Array): void {
  on.save()
  on.resetTransform()
  on.globalCompositeOperation = 'copy'
  on.drawImage(bars, 0, 0)
  on.globalCompositeOperation = 'destination-out'
  on.beginPath()
  on.moveTo(0, 0)
  for (const [band, level] of db.entries()) {
    const y = Math.round((levelToY(plot, level) - plot.top) * ratio)
    on.lineTo(Math.round((band * bars.width) / db.length), y)
    on.lineTo(Math.round(((band + 1) * bars.width) / db.length), y)
  }
  on.lineTo(bars.width, 0)
  on.fill()
  on.restore()
}

function drawCrest(on: Drawing, { plot, crest }: SpectrumLayout, { accent }: Look, db: Float32Array): void {
  on.beginPath()
  for (const [band, x] of crest.entries()) on.lineTo(x, levelToY(plot, db[band]!))
  on.globalAlpha = 0.5
  on.lineWidth = 0.7
  on.strokeStyle = accent
  on.stroke()
  on.globalAlpha = 1
}
