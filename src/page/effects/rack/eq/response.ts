import { type EqBandId, getEqBand, type OutputFx } from '#shared/audio/output-fx'
import { EQ_BANDS, eqBandResponseDb, eqResponseDb, highestFrequency } from '../curves'
import { effectIsActive } from '../registry'

/** In units of the drawing, which is 960 wide and 218 high. */
export const PLOT = { left: 46, right: 936, top: 24, middle: 102, bottom: 180 }
const WIDTH = PLOT.right - PLOT.left
const HALF = PLOT.middle - PLOT.top
const LOWEST_HZ = 20
const POINTS = 300

export interface Response {
  readonly frequencies: readonly number[]
  /** All bands together, in dB. */
  readonly total: readonly number[]
  readonly bands: Readonly<Record<EqBandId, readonly number[]>>
}

/** What is heard, at even steps of the axis and at each band's own frequency, so that every peak has its true top. */
export function eqResponse(fx: OutputFx, sampleRate: number): Response {
  const span = highestFrequency(sampleRate) / LOWEST_HZ
  const even = Array.from({ length: POINTS }, (_, at) => LOWEST_HZ * span ** (at / (POINTS - 1)))
  const own = EQ_BANDS.map(({ id }) => getEqBand(fx, id, sampleRate).frequency)
  const frequencies = [...even, ...own].sort((a, b) => a - b)
  const active = effectIsActive(fx, 'eq')
  const responseOf = (id: EqBandId) => {
    const band = getEqBand(fx, id, sampleRate)
    return frequencies.map((at) => (active ? eqBandResponseDb(band, fx.eq[id], at, sampleRate) : 0))
  }
  return {
    frequencies,
    total: frequencies.map((at) => eqResponseDb(fx, at, sampleRate)),
    bands: {
      low: responseOf('low'),
      lowMid: responseOf('lowMid'),
      highMid: responseOf('highMid'),
      high: responseOf('high'),
    },
  }
}

/** Where frequencies and levels stand on the drawing, and how far a hand has moved them. */
export function graphScale(sampleRate: number, rangeDb: number) {
  const highest = highestFrequency(sampleRate)
  const span = Math.log(highest / LOWEST_HZ)
  const toX = (hertz: number) => PLOT.left + (WIDTH * Math.log(hertz / LOWEST_HZ)) / span
  const toY = (db: number) => PLOT.middle - (HALF * db) / rangeDb
  return {
    highest,
    toX,
    toY,
    limit: (hertz: number) => Math.min(highest, Math.max(LOWEST_HZ, hertz)),
    /** The factor that a frequency takes over so many units. */
    frequencyFactor: (units: number) => Math.exp((span * units) / WIDTH),
    decibels: (units: number) => (-units / HALF) * rangeDb,
    line: ({ frequencies }: Response, levels: readonly number[]) =>
      frequencies.map((hertz, at) => `${toX(hertz).toFixed(2)},${toY(levels[at]!).toFixed(2)}`).join(' '),
  }
}

export type GraphScale = ReturnType<typeof graphScale>
