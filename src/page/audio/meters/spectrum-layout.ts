import { SPECTRUM_FLOOR_DB } from './spectrum'

const LOWEST_HZ = 20
const HIGHEST_HZ = 20000
const LEVELS = [0, -24, -48, -72, -96]
/** What the name of a level takes of the height. */
const LEVEL_NAME = 11
const FREQUENCIES = [20, 100, 1000, 10000, 20000]
const COMPACT_FREQUENCIES = [100, 1000, 10000]

export interface SpectrumSize {
  /** Of the drawing, in layout pixels. */
  width: number
  height: number
  sampleRate: number
  bands: number
  compact: boolean
  /** Of the interface: margins hold text. */
  scale: number
}

interface Label {
  readonly text: string
  readonly x: number
  readonly y: number
  readonly align: CanvasTextAlign
}

/** Where everything stands that stays while the bands move. */
export interface SpectrumLayout {
  readonly plot: { left: number; top: number; right: number; bottom: number }
  readonly lines: readonly (readonly [fromX: number, fromY: number, toX: number, toY: number])[]
  readonly labels: readonly Label[]
  readonly barWidth: number
  /** Of each band: where its bar begins, and where the crest passes it. */
  readonly bars: readonly number[]
  readonly crest: readonly number[]
}

const nameOf = (hertz: number) => (hertz < 1000 ? `${hertz}` : `${hertz / 1000}k`)

/** From 0 dB at the top edge to the lowest level at the bottom edge. */
export function levelToY({ top, bottom }: SpectrumLayout['plot'], db: number): number {
  return top + Math.min(1, Math.max(0, db / SPECTRUM_FLOOR_DB)) * (bottom - top)
}

export function layOutSpectrum(size: SpectrumSize): SpectrumLayout {
  const { width, height, sampleRate, bands, compact, scale } = size
  const plot = {
    left: (compact ? 30 : 40) * scale,
    top: 16 * scale,
    right: width - 13 * scale,
    bottom: height - 27 * scale,
  }
  const { left, top, right, bottom } = plot
  const highest = 0.49 * sampleRate
  const span = Math.log(Math.min(HIGHEST_HZ, highest) / LOWEST_HZ)
  const toX = (hertz: number) => left + (Math.log(hertz / LOWEST_HZ) / span) * (right - left)
  const frequencies = (compact ? COMPACT_FREQUENCIES : FREQUENCIES).filter((hertz) => hertz <= highest)
  const alignOf = (hertz: number): CanvasTextAlign => {
    if (hertz === LOWEST_HZ) return 'left'
    return hertz === HIGHEST_HZ ? 'right' : 'center'
  }

  /** In a low drawing only every second level is named, or the first and the last. */
  const gap = (bottom - top) / (LEVELS.length - 1)
  const every = [1, 2].find((every) => every * gap >= LEVEL_NAME * scale) ?? LEVELS.length - 1
  const named = LEVELS.filter((_, at) => at % every === 0)

  const stride = (right - left) / bands
  const barWidth = Math.max(0.7, 0.64 * stride)
  const each = (place: number) => Array.from({ length: bands }, (_, band) => left + band * stride + place)
  return {
    plot,
    lines: [
      ...LEVELS.map((db) => [left, levelToY(plot, db), right, levelToY(plot, db)] as const),
      ...frequencies.map((hertz) => [toX(hertz), top, toX(hertz), bottom] as const),
    ],
    labels: [
      ...named.map((db) => ({
        text: `${db}`,
        x: left - 5 * scale,
        y: levelToY(plot, db) + 3 * scale,
        align: 'right' as const,
      })),
      ...frequencies.map((hertz) => ({
        text: nameOf(hertz),
        x: toX(hertz),
        y: height - 8 * scale,
        align: alignOf(hertz),
      })),
    ],
    barWidth,
    bars: each((stride - barWidth) / 2),
    crest: each(stride / 2),
  }
}
