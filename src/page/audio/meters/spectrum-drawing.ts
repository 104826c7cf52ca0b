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
  /** Labels and bars of full height: each frame copies it and takes away what is above the levels. */
  readonly full: OffscreenCanvas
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

/** Draws the spectrum of the output into a canvas, frame by frame, for as long as it can be seen. */
export function attachSpectrum(canvas: HTMLCanvasElement, options: SpectrumOptions): Stop {
  const { analysis, compact, active, enabled } = options
  const view = canvas.ownerDocument.defaultView
  const drawing = canvas.getContext('2d')
  if (!view || !drawing) return () => {}
  const live = active && enabled
  let frame: SpectrumFrame | null = null
  let ground: Ground | null = null

  function prepare({ sampleRate, db }: SpectrumFrame): Ground | null {
    const ratio = Math.min(HIGHEST_RATIO, view!.devicePixelRatio || 1)
    const known =
      ground?.ratio === ratio && ground.size.sampleRate === sampleRate && ground.size.bands === db.length
    if (known) return ground
    const { clientWidth: width, clientHeight: height } = canvas
    if (width < 2 || height < 2) return null
    const [pixelWidth, pixelHeight] = [Math.round(width * ratio), Math.round(height * ratio)]
    if (canvas.width !== pixelWidth) canvas.width = pixelWidth
    if (canvas.height !== pixelHeight) canvas.height = pixelHeight

    const style = view!.getComputedStyle(canvas)
    const own = (name: string) => style.getPropertyValue(name).trim()
    const scale = Number(own('--scale')) || 1
    const size = { width, height, sampleRate, bands: db.length, compact, scale }
    const layout = layOutSpectrum(size)
    const look = {
      font: `${style.fontSize} ${style.fontFamily}`,
      ink: own('--spectrum-ink') || '#80988d',
      grid: own('--spectrum-grid') || '#72998725',
      accent: SIX_DIGITS.test(own('--spectrum-accent')) ? own('--spectrum-accent') : '#79cdb8',
    }
    const full = new OffscreenCanvas(pixelWidth, pixelHeight)
    const on = full.getContext('2d')!
    on.scale(ratio, ratio)
    drawLabels(on, layout, look)
    drawFullBars(on, layout, look)
    return { layout, size, ratio, look, full }
  }

  function paint(next: SpectrumFrame): void {
    frame = next
    ground = prepare(next)
    if (!ground) return
    const { layout, size, ratio, look, full } = ground
    drawing!.setTransform(ratio, 0, 0, ratio, 0, 0)
    if (live && next.available) {
      drawing!.globalCompositeOperation = 'copy'
      drawing!.drawImage(full, 0, 0, size.width, size.height)
      takeAbove(drawing!, layout, next.db)
      drawing!.globalCompositeOperation = 'destination-over'
      drawGrid(drawing!, layout, look)
      drawing!.globalCompositeOperation = 'source-over'
      drawCrest(drawing!, layout, look, next.db)
      return
    }
    drawing!.clearRect(0, 0, size.width, size.height)
    drawGrid(drawing!, layout, look)
    drawLabels(drawing!, layout, look)
    const { left, top, right, bottom } = layout.plot
    drawing!.textAlign = 'center'
    const message = t(enabled ? '等待音频输出' : '频谱已旁通 · 音频继续输出')
    drawing!.fillText(message, (left + right) / 2, (top + bottom) / 2)
  }

  const scope = new Scope()
  const subscription = analysis.subscribe(paint, false)
  scope.add(() => subscription.dispose())
  const visibility = observeAnalysisVisibility(canvas, subscription.setActive, live)
  scope.add(() => visibility.dispose())
  scope.add(
    onLookChange(canvas, () => {
      ground = null
      // What shows no sound gets no frames that would paint it anew.
      if (frame && (visibility.visible() || !live)) paint(frame)
    }),
  )
  return () => scope.dispose()
}

type Drawing = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

function drawLabels(on: Drawing, { labels }: SpectrumLayout, { font, ink }: Look): void {
  on.font = font
  on.fillStyle = ink
  for (const { text, x, y, align } of labels) {
    on.textAlign = align
    on.fillText(text, x, y)
  }
}

function drawFullBars(on: Drawing, { plot, bars, barWidth }: SpectrumLayout, { accent }: Look): void {
  const gradient = on.createLinearGradient(0, plot.top, 0, plot.bottom)
  gradient.addColorStop(0, accent)
  gradient.addColorStop(0.55, accent)
  gradient.addColorStop(1, `${accent}28`)
  on.fillStyle = gradient
  for (const x of bars) on.fillRect(x, plot.top, barWidth, plot.bottom - plot.top)
}

function drawGrid(on: Drawing, { lines }: SpectrumLayout, { grid }: Look): void {
  on.fillStyle = grid
  for (const [fromX, fromY, toX, toY] of lines) on.fillRect(fromX, fromY, toX - fromX || 1, toY - fromY || 1)
}

function takeAbove(on: Drawing, { plot, crest }: SpectrumLayout, db: Float32Array): void {
  const stride = (plot.right - plot.left) / crest.length
  for (const [band, x] of crest.entries()) {
    on.clearRect(x - stride / 2, plot.top, stride, levelToY(plot, db[band]!) - plot.top)
  }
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
