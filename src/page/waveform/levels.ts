import type { WaveformDetail } from '#shared/media/waveform-detail'

/** Soft passages are lifted, so that they can be seen beside loud ones. */
const DISPLAY_GAMMA = 0.7

/** A level between silence and full scale; anything that is no level is silence. */
export const safeLevel = (value: number): number =>
  Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0

/** How far a level reaches from the middle line, of a full one. */
export const displayHeight = (value: number): number => safeLevel(value) ** DISPLAY_GAMMA

/** The detail's levels, linear from 0 to 1; nothing when it can't be read. */
export function readLevels({ bins, peak }: Pick<WaveformDetail, 'bins' | 'peak'>): Float32Array | null {
  let bytes = ''
  try {
    bytes = atob(peak)
  } catch {
    return null
  }
  if (!Number.isSafeInteger(bins) || bins <= 0 || bytes.length !== bins) return null
  // A fine detail has 65,536 levels: made from the text's letters, they would hold up a frame.
  const levels = new Float32Array(bins)
  for (let at = 0; at < bins; at += 1) levels[at] = (bytes.charCodeAt(at) / 255) ** 2
  return levels
}
