import type { CSSProperties } from 'react'
import './progress.css'

interface ProgressProps {
  /** The accessible name; without one the bar is decoration beside a text that says the same. */
  label?: string
  /** Percent; absent while the extent of the work is unknown. */
  value?: number
  className?: string
}

export function Progress({ label, value, className }: ProgressProps) {
  const known = value !== undefined
  return (
    <div
      {...(label
        ? { role: 'progressbar', 'aria-label': label, 'aria-valuenow': known ? Math.round(value) : undefined }
        : { 'aria-hidden': true })}
      className={['progress', !known && 'unknown', className].filter(Boolean).join(' ')}
      style={known ? ({ '--at': value } as CSSProperties) : undefined}
    >
      <i />
    </div>
  )
}
