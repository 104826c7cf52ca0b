/*
 * Draws a small picture of a filter's curve over a faint middle line, hidden from assistive
 * technology.
 */
import type { EqBandType } from '#shared/audio/output-fx'

/**
 * Since y grows downwards, the low shelf starts raised at 9 and falls to 23.
 */
const SHAPES: Readonly<Record<EqBandType, string>> = {
  peaking: 'M2 20h6c6 0 6-13 10-13s4 13 10 13h6',
  highpass: 'M3 27c6 0 8-16 16-16h15',
  lowpass: 'M2 11h15c8 0 10 16 16 16',
  lowshelf: 'M2 9h8c8 0 8 14 16 14h8',
  highshelf: 'M2 23h8c8 0 8-14 16-14h8',
}

export function FilterShape({ type }: { type: EqBandType }) {
  return (
    <svg className="filter-shape" viewBox="0 0 36 32" aria-hidden="true">
      <path className="faint" d="M2 16h32" />
      <path d={SHAPES[type]} />
    </svg>
  )
}
