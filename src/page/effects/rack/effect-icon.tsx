import type { ReactNode } from 'react'
import type { EffectId } from './registry'

const DRAWINGS: Readonly<Record<EffectId, ReactNode>> = {
  eq: (
    <>
      <path className="faint" d="M2 12h66M2 26h66" />
      <path d="M2 26C14 26 16 10 26 10S38 28 48 28 58 14 68 14" />
      <circle cx="26" cy="10" r="3" />
      <circle cx="48" cy="28" r="3" />
    </>
  ),
  tube: (
    <>
      <path d="M25 32V13a10 10 0 0 1 20 0v19z" />
      <path d="M30 26l3-9 4 9 3-9" />
      <path className="faint" d="M29 32v4M35 32v4M41 32v4" />
    </>
  ),
  compressor: (
    <>
      <path className="faint" d="M12 3v31h46" />
      <path className="faint" strokeDasharray="3 3" d="M12 34L50 3" />
      <path d="M12 34L33 17Q37 14 58 11" />
    </>
  ),
  spectrum: (
    <>
      <path className="faint" d="M2 34h66" />
      <path d="M2 30l6-12 5 8 5-20 6 17 6-9 6 14 6-11 6 9 6-5 5 7 9 2" />
    </>
  ),
}

export function EffectIcon({ effect }: { effect: EffectId }) {
  return (
    <svg className="effect-icon" viewBox="0 0 70 38" aria-hidden="true">
      {DRAWINGS[effect]}
    </svg>
  )
}
