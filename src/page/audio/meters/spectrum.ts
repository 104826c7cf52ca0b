export const SPECTRUM_BANDS = 192
export const SPECTRUM_FLOOR_DB = -96

const LOWEST_HZ = 20
const HIGHEST_HZ = 20000
const ATTACK_SECONDS = 0.08
const RELEASE_SECONDS = 0.55
const SNAP_DB = 0.05

/** A band of the display: its centre, and the analyser's bins that it covers, both ends included. */
export interface SpectrumRange {
  frequency: number
  first: number
  last: number
}

/** Bands of equal width on a logarithmic scale. */
export function spectrumRanges(sampleRate: number, fftSize: number, bands = SPECTRUM_BANDS): SpectrumRange[] {
  const top = Math.min(HIGHEST_HZ, 0.49 * sampleRate)
  const binWidth = sampleRate / fftSize
  const edge = (index: number) => LOWEST_HZ * (top / LOWEST_HZ) ** (index / bands)
  const bin = (frequency: number) => Math.min(fftSize / 2 - 1, Math.max(1, Math.round(frequency / binWidth)))
  return Array.from({ length: bands }, (_, index) => ({
    frequency: Math.sqrt(edge(index) * edge(index + 1)),
    first: bin(edge(index)),
    last: bin(edge(index + 1)),
  }))
}

/** The louder channel, not a sum: sound in opposite phase must not cancel in the display. */
export function combineSpectrum(
  left: Float32Array,
  right: Float32Array,
  ranges: readonly SpectrumRange[],
  target: Float32Array,
): void {
  ranges.forEach(({ first, last }, band) => {
    let highest = SPECTRUM_FLOOR_DB
    for (let bin = first; bin <= last; bin++) {
      const a = left[bin]!
      const b = right[bin]!
      if (a > highest && a < Number.POSITIVE_INFINITY) highest = a
      if (b > highest && b < Number.POSITIVE_INFINITY) highest = b
    }
    target[band] = Math.min(0, highest)
  })
}

/** Moves the displayed bands towards their targets: quickly up, slowly down. */
export function smoothSpectrum(target: Float32Array, shown: Float32Array, elapsedSeconds: number): void {
  const step = Math.min(0.1, Math.max(0, elapsedSeconds))
  const up = 1 - Math.exp(-step / ATTACK_SECONDS)
  const down = 1 - Math.exp(-step / RELEASE_SECONDS)
  for (let band = 0; band < shown.length; band++) {
    const goal = target[band]!
    const before = shown[band]!
    const next = before + (goal - before) * (goal > before ? up : down)
    shown[band] = Math.abs(goal - next) < SNAP_DB ? goal : next
  }
}
