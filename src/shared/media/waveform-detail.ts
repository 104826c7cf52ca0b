import { isRecord } from '#shared/values'

/** Raised only when the encoding of `peak` changes. */
export const WAVEFORM_DETAIL_VERSION = 1

/** Values of the overview that every checked file has. */
export const WAVEFORM_OVERVIEW_VALUES = 512

export const WAVEFORM_DETAIL_BINS = 2048
export const FINE_WAVEFORM_BINS = 65_536

const MIN_BINS = 64
const MAX_DETAIL_BINS = 8192
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/

/**
 * Absolute peak levels of a whole file in time order. `peak` is the base64 text of one byte a bin;
 * a byte b stands for the linear level (b / 255)², so that soft passages keep their shape.
 */
export interface WaveformDetail {
  v: number
  bins: number
  peak: string
}

export function validWaveformDetail(
  detail: unknown,
  maximumBins = MAX_DETAIL_BINS,
): detail is WaveformDetail {
  if (!isRecord(detail) || detail.v !== WAVEFORM_DETAIL_VERSION) return false
  const { bins, peak } = detail
  if (typeof bins !== 'number' || !Number.isInteger(bins)) return false
  if (bins < MIN_BINS || bins > maximumBins) return false
  if (typeof peak !== 'string' || peak.length !== Math.ceil(bins / 3) * 4) return false
  const padding = peak.endsWith('==') ? 2 : peak.endsWith('=') ? 1 : 0
  return (peak.length / 4) * 3 - padding === bins && BASE64.test(peak)
}

export function validFineWaveformDetail(detail: unknown): detail is WaveformDetail {
  return validWaveformDetail(detail, FINE_WAVEFORM_BINS)
}
