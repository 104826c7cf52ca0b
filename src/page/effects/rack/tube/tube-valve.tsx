import { useId } from 'react'
import './tube-valve.css'

/** A drawn valve, which glows while it colours the sound. */
export function TubeValve({ side, active }: { side: 'L' | 'R'; active: boolean }) {
  const id = useId()
  return (
    <figure className="tube-valve" data-lit={active}>
      <svg viewBox="0 0 110 190" aria-hidden="true">
        <defs>
          <radialGradient id={`${id}-glow`} cy="0.62">
            <stop offset="0" stopColor="#ffb14d" />
            <stop offset="0.55" stopColor="#e2701f" stopOpacity="0.5" />
            <stop offset="1" stopColor="#e2701f" stopOpacity="0" />
          </radialGradient>
          <filter id={`${id}-halo`} x="-1" y="-1" width="3" height="3">
            <feGaussianBlur stdDeviation="7" />
          </filter>
        </defs>
        <ellipse className="floor" cx="55" cy="182" rx="42" ry="5" />
        <path className="glass" d="M20 150V62C20 28 42 26 48 14q7-9 14 0c6 12 28 14 28 48v88z" />
        <path
          className="glow"
          fill={`url(#${id}-glow)`}
          d="M20 150V62C20 28 42 26 48 14q7-9 14 0c6 12 28 14 28 48v88z"
        />
        <path className="plate" d="M30 64h12v68H30zM68 64h12v68H68z" />
        <path
          className="grid"
          d="M46 68v60M50 68v60M60 68v60M64 68v60M44 76h22M44 92h22M44 108h22M44 124h22"
        />
        <path className="halo" filter={`url(#${id}-halo)`} d="M50 134l3-52 2 44 3-44 2 52" />
        <path className="filament" d="M50 134l3-52 2 44 3-44 2 52" />
        <path className="base" d="M16 150h78l-4 22H20z" />
        <path className="pins" d="M26 172v8M38 172v8M50 172v8M62 172v8M74 172v8M84 172v8" />
        <path className="shine" d="M30 120V66q0-18 9-26" />
      </svg>
      <figcaption>{side} · OTUBE</figcaption>
    </figure>
  )
}
