import { isRecord } from '../values'

export const EQ_BAND_IDS = ['low', 'lowMid', 'highMid', 'high'] as const
export type EqBandId = (typeof EQ_BAND_IDS)[number]
export type EqBandType = 'lowshelf' | 'highshelf' | 'highpass' | 'lowpass' | 'peaking'

export interface EqBand {
  frequency: number
  q: number
  type: EqBandType
}

export interface TubeFx {
  enabled: boolean
  /** Density of the added harmonics, 0 to 18. */
  drive: number
  /** Percent. */
  warmth: number
  /** Share of the coloured signal in percent. */
  mix: number
  outputDb: number
}

/**
 * The settings of the effects rack. Documents are compared by their text, so the order of the fields is
 * part of the format.
 */
export interface OutputFx {
  enabled: boolean
  spectrum: { enabled: boolean }
  tube: TubeFx
  eq: { enabled: boolean; bands: Record<EqBandId, EqBand> } & Record<EqBandId, number>
  compressor: {
    enabled: boolean
    threshold: number
    ratio: number
    knee: number
    /** Milliseconds. */
    attack: number
    release: number
    /** dB after the compressor. */
    makeup: number
  }
}

/** Cut filters have no resonance of their own: second-order Butterworth. */
const BUTTERWORTH_Q = Math.SQRT1_2
// biome-ignore lint/suspicious/noApproximativeNumericConstant: a stored value of the format, not a constant of nature
const DEFAULT_Q = 0.707
const MIN_FREQUENCY = 20
const MAX_FREQUENCY = 20000
const DEFAULT_SAMPLE_RATE = 48000

export const DEFAULT_EQ_BANDS: Readonly<Record<EqBandId, Readonly<EqBand>>> = {
  low: { frequency: 120, q: DEFAULT_Q, type: 'lowshelf' },
  lowMid: { frequency: 500, q: DEFAULT_Q, type: 'peaking' },
  highMid: { frequency: 2500, q: DEFAULT_Q, type: 'peaking' },
  high: { frequency: 10000, q: DEFAULT_Q, type: 'highshelf' },
}

const OUTER_TYPES: readonly EqBandType[] = ['lowshelf', 'highshelf', 'highpass', 'lowpass']
const BAND_TYPES: Record<EqBandId, readonly EqBandType[]> = {
  low: OUTER_TYPES,
  lowMid: ['peaking'],
  highMid: ['peaking'],
  high: OUTER_TYPES,
}

const TUBE_PARAMETER_KEYS = ['drive', 'warmth', 'mix', 'outputDb'] as const

export const TUBE_PRESETS = [
  { id: 'light', label: '轻微染色', drive: 3, warmth: 20, mix: 20, outputDb: 0 },
  { id: 'medium', label: '中度染色', drive: 6, warmth: 35, mix: 35, outputDb: 0 },
  { id: 'heavy', label: '重度染色', drive: 12, warmth: 75, mix: 70, outputDb: 0 },
] as const
export type TubePresetId = (typeof TUBE_PRESETS)[number]['id']

/** A finite number within its limits; anything else gives the fallback as it is. */
function finiteClamp(value: unknown, low: number, high: number, fallback: number): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return fallback
  return Math.min(high, Math.max(low, value))
}

export function isCutFilter(type: EqBandType): boolean {
  return type === 'highpass' || type === 'lowpass'
}

const recordOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

export function normalizeEqBand(input: unknown, band: EqBandId, sampleRate = DEFAULT_SAMPLE_RATE): EqBand {
  const given = recordOf(input)
  const fallback = DEFAULT_EQ_BANDS[band]
  const rate = Number.isFinite(sampleRate) && sampleRate >= 8000 ? sampleRate : DEFAULT_SAMPLE_RATE
  const top = 0.49 * rate
  const type = BAND_TYPES[band].find((allowed) => allowed === given.type) ?? fallback.type
  return {
    frequency: finiteClamp(
      given.frequency,
      MIN_FREQUENCY,
      Math.min(MAX_FREQUENCY, top),
      Math.min(fallback.frequency, top),
    ),
    q: isCutFilter(type) ? BUTTERWORTH_Q : finiteClamp(given.q, 0.1, 12, DEFAULT_Q),
    type,
  }
}

/** The band as it sounds at a sample rate; the document itself is kept for 48 kHz. */
export function getEqBand(fx: OutputFx, band: EqBandId, sampleRate = DEFAULT_SAMPLE_RATE): EqBand {
  return normalizeEqBand(fx.eq.bands[band], band, sampleRate)
}

function normalizeTubeFx(input: unknown): TubeFx {
  const tube = recordOf(input)
  return {
    enabled: tube.enabled === true,
    drive: finiteClamp(tube.drive, 0, 18, 6),
    warmth: finiteClamp(tube.warmth, 0, 100, 35),
    mix: finiteClamp(tube.mix, 0, 100, 35),
    outputDb: finiteClamp(tube.outputDb, -12, 6, 0),
  }
}

export const DEFAULT_TUBE_FX: Readonly<TubeFx> = normalizeTubeFx({})

export function getTubeSettings(fx: OutputFx): TubeFx {
  return normalizeTubeFx(fx.tube)
}

/** The preset whose parameters stand on the stage now; the choice itself is never stored. */
export function getTubePresetId(input: unknown): TubePresetId | 'custom' {
  const tube = normalizeTubeFx(input)
  const matches = (preset: (typeof TUBE_PRESETS)[number]) =>
    TUBE_PARAMETER_KEYS.every((key) => Math.abs(tube[key] - preset[key]) < 1e-6)
  return TUBE_PRESETS.find(matches)?.id ?? 'custom'
}

/** Sets the sound of the stage and switches nothing on. */
export function applyTubePreset(input: unknown, id: string): TubeFx {
  const tube = normalizeTubeFx(input)
  const preset = TUBE_PRESETS.find((one) => one.id === id)
  if (preset) for (const key of TUBE_PARAMETER_KEYS) tube[key] = preset[key]
  return tube
}

/** Repairs whatever was stored or received into a complete document. */
export function normalizeOutputFx(input?: unknown): OutputFx {
  const given = recordOf(input)
  const eq = recordOf(given.eq)
  const bands = recordOf(eq.bands)
  const compressor = recordOf(given.compressor)
  const gain = (band: EqBandId) => finiteClamp(eq[band], -12, 12, 0)
  return {
    enabled: given.enabled === true,
    spectrum: { enabled: recordOf(given.spectrum).enabled !== false },
    tube: normalizeTubeFx(given.tube),
    eq: {
      enabled: eq.enabled !== false,
      low: gain('low'),
      lowMid: gain('lowMid'),
      highMid: gain('highMid'),
      high: gain('high'),
      bands: {
        low: normalizeEqBand(bands.low, 'low'),
        lowMid: normalizeEqBand(bands.lowMid, 'lowMid'),
        highMid: normalizeEqBand(bands.highMid, 'highMid'),
        high: normalizeEqBand(bands.high, 'high'),
      },
    },
    compressor: {
      enabled: compressor.enabled === true,
      threshold: finiteClamp(compressor.threshold, -60, 0, -18),
      ratio: finiteClamp(compressor.ratio, 1, 20, 3),
      knee: finiteClamp(compressor.knee, 0, 40, 12),
      attack: finiteClamp(compressor.attack, 0, 1000, 10),
      release: finiteClamp(compressor.release, 10, 1000, 250),
      makeup: finiteClamp(compressor.makeup, -12, 12, 0),
    },
  }
}

export const DEFAULT_OUTPUT_FX: Readonly<OutputFx> = normalizeOutputFx()
