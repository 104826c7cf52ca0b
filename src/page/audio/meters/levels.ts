/** Milliseconds since the epoch, finer than a millisecond: the clock of every meter deadline. */
export function analysisNow(): number {
  return typeof performance === 'undefined' ? Date.now() : performance.timeOrigin + performance.now()
}

export function measureMeter(samples: Float32Array): { peak: number; rms: number } {
  let peak = 0
  let sum = 0
  for (const sample of samples) {
    const size = Math.abs(sample)
    if (!(size < Number.POSITIVE_INFINITY)) continue
    if (size > peak) peak = size
    sum += sample * sample
  }
  return { peak, rms: Math.sqrt(sum / Math.max(1, samples.length)) }
}
