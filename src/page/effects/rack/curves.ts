import {
  DEFAULT_EQ_BANDS,
  type EqBand,
  type EqBandId,
  type EqBandType,
  getEqBand,
  isCutFilter,
  type OutputFx,
} from '#shared/audio/output-fx'
import { effectIsActive } from './registry'

/**
 * What the effects do to the sound, as numbers to draw. The filters are those that the browser plays: the formulas
 * of the Audio EQ Cookbook with a shelf slope of 1, at the sample rate of the output.
 */

const DEFAULT_RATE = 48000
const LOWEST_RATE = 8000
/** Keeps every logarithm finite. */
const TINY = 1e-20

export interface EqBandView {
  readonly id: EqBandId
  /** A source text. */
  readonly label: string
  readonly frequency: number
  readonly frequencyLabel: string
  readonly type: EqBandType
  /** Marks the band wherever it is shown. Made for the dark ground of the scopes. */
  readonly color: string
}

const band = (id: EqBandId, label: string, frequencyLabel: string, color: string): EqBandView => {
  const { frequency, type } = DEFAULT_EQ_BANDS[id]
  return { id, label, frequency, frequencyLabel, type, color }
}

export const EQ_BANDS: readonly EqBandView[] = [
  band('low', '低频', '120 Hz', '#61c7af'),
  band('lowMid', '低中频', '500 Hz', '#6bb3dc'),
  band('highMid', '高中频', '2.5 kHz', '#ba9ee3'),
  band('high', '高频', '10 kHz', '#d7b978'),
]

/** A filter is called by what it takes away. */
export const FILTER_LABELS: Readonly<Record<EqBandType, string>> = {
  lowshelf: '低架',
  highshelf: '高架',
  highpass: '低切',
  lowpass: '高切',
  peaking: '钟形',
}

/** The rate at which the filters run; without an output the usual one. */
export function usableRate(sampleRate: number | undefined): number {
  const known = sampleRate !== undefined && Number.isFinite(sampleRate) && sampleRate >= LOWEST_RATE
  return known ? sampleRate : DEFAULT_RATE
}

/** The highest frequency that bands can take and graphs show. */
export const highestFrequency = (sampleRate: number) => Math.min(20000, 0.49 * sampleRate)

type Coefficients = readonly [b0: number, b1: number, b2: number, a0: number, a1: number, a2: number]

function coefficients(
  type: EqBandType,
  frequency: number,
  gain: number,
  sampleRate: number,
  q = DEFAULT_EQ_BANDS.low.q,
): Coefficients {
  const a = 10 ** (gain / 40)
  const w = (2 * Math.PI * Math.min(frequency, 0.499 * sampleRate)) / sampleRate
  const [cos, sin] = [Math.cos(w), Math.sin(w)]
  const alpha = sin / (2 * (isCutFilter(type) ? Math.SQRT1_2 : q))
  const beta = Math.SQRT2 * Math.sqrt(a) * sin
  const [more, less] = [a + 1, a - 1]
  switch (type) {
    case 'lowpass':
      return [(1 - cos) / 2, 1 - cos, (1 - cos) / 2, 1 + alpha, -2 * cos, 1 - alpha]
    case 'highpass':
      return [(1 + cos) / 2, -(1 + cos), (1 + cos) / 2, 1 + alpha, -2 * cos, 1 - alpha]
    case 'peaking':
      return [1 + alpha * a, -2 * cos, 1 - alpha * a, 1 + alpha / a, -2 * cos, 1 - alpha / a]
    case 'lowshelf':
      return [
        a * (more - less * cos + beta),
        2 * a * (less - more * cos),
        a * (more - less * cos - beta),
        more + less * cos + beta,
        -2 * (less + more * cos),
        more + less * cos - beta,
      ]
    case 'highshelf':
      return [
        a * (more + less * cos + beta),
        -2 * a * (less + more * cos),
        a * (more + less * cos - beta),
        more - less * cos + beta,
        2 * (less - more * cos),
        more - less * cos - beta,
      ]
  }
}

/** What one band does at a frequency, in dB. */
export function eqBandResponseDb(
  { type, frequency, q }: Pick<EqBand, 'type' | 'frequency'> & Partial<EqBand>,
  gain: number,
  at: number,
  sampleRate?: number,
): number {
  const rate = usableRate(sampleRate)
  const w = (2 * Math.PI * Math.min(0.499 * rate, Math.max(1, at))) / rate
  const power = (c0: number, c1: number, c2: number) =>
    (c0 + c1 * Math.cos(w) + c2 * Math.cos(2 * w)) ** 2 + (c1 * Math.sin(w) + c2 * Math.sin(2 * w)) ** 2
  const [b0, b1, b2, a0, a1, a2] = coefficients(type, frequency, Number.isFinite(gain) ? gain : 0, rate, q)
  return 10 * Math.log10(Math.max(TINY, power(b0, b1, b2) / Math.max(TINY, power(a0, a1, a2))))
}

/** What the four bands do together, whether they are switched on or not. */
export function previewEqResponseDb(fx: OutputFx, at: number, sampleRate?: number): number {
  const rate = usableRate(sampleRate)
  return EQ_BANDS.reduce(
    (sum, { id }) => sum + eqBandResponseDb(getEqBand(fx, id, rate), fx.eq[id], at, rate),
    0,
  )
}

/** What is heard of it: nothing while the equaliser is bypassed. */
export function eqResponseDb(fx: OutputFx, at: number, sampleRate?: number): number {
  return effectIsActive(fx, 'eq') ? previewEqResponseDb(fx, at, sampleRate) : 0
}

/** The level that leaves the compressor for one that has come in for a while, in dB and without any make-up gain. */
export function compressionCurveDb(
  input: number,
  { threshold, knee, ratio }: Pick<OutputFx['compressor'], 'threshold' | 'knee' | 'ratio'>,
): number {
  const over = input - threshold
  if (knee > 0 && Math.abs(over) <= knee / 2) {
    return input + ((1 / ratio - 1) * (over + knee / 2) ** 2) / (2 * knee)
  }
  return over > knee / 2 ? threshold + over / ratio : input
}

/** The level of a sample, where 1 is full scale; null when nothing is known. */
export function levelDb(amplitude: number | undefined): number | null {
  if (amplitude === undefined || !Number.isFinite(amplitude)) return null
  return amplitude <= 0 ? Number.NEGATIVE_INFINITY : 20 * Math.log10(amplitude)
}

export function levelLabel(amplitude: number | undefined): string {
  const level = levelDb(amplitude)
  if (level === null) return '—'
  return level < -99 ? '−∞' : level.toFixed(1)
}
