const PEAK_CEILING = 0.99
const MOST = 12

/** How far a recording can be raised before its loudest moment is cut, in tenths of a dB; silence by 12 dB. */
export function safeRecordingGain(peak: number): number {
  if (!(peak > 0 && peak < Number.POSITIVE_INFINITY)) return MOST
  return Math.min(MOST, Math.floor(headroom(peak) * 10) / 10)
}

/** The same to the last bit, for what is heard; silence stays as it is. */
export const previewGainLimit = (peak: number): number =>
  peak > 0 && peak < Number.POSITIVE_INFINITY ? Math.min(MOST, headroom(peak)) : 0

const headroom = (peak: number) => 20 * Math.log10(PEAK_CEILING / peak)

/** A curve for a wave shaper that lets nothing through beyond the ceiling. */
export const ceilingCurve = (): Float32Array<ArrayBuffer> =>
  Float32Array.from({ length: 1025 }, (_, at) =>
    Math.min(PEAK_CEILING, Math.max(-PEAK_CEILING, at / 512 - 1)),
  )
