export interface ControlRange {
  min: number
  max: number
  step?: number | undefined
}

/** Sums of fractions end a hair beside a half: 2.55 is to become 2.6, not 2.5. */
const HAIR = 1e-6

/** The nearest value that the control can take: its steps are counted from the lower end. */
export function clampControl(value: number, min: number, max: number, step = 1): number {
  if (!Number.isFinite(value)) return min
  const within = (other: number) => Math.min(max, Math.max(min, other))
  const snapped = min + Math.round((within(value) - min) / step + HAIR) * step
  return Math.round(within(snapped) * 1e6) / 1e6
}
