/** The loudest value becomes 1; near silence stays low. */
export function normalizePeaks(peaks: readonly number[]): number[] {
  const loudest = Math.max(0.001, ...peaks)
  return peaks.map((value) => Math.round((value / loudest) * 1000) / 1000)
}
