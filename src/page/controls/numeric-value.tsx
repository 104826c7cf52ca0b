import { type KeyboardEvent, useRef, useState } from 'react'
import './numeric-value.css'
import { t } from '../text/i18n'
import { type ControlRange, clampControl } from './control-value'

interface NumericValueProps extends ControlRange {
  /** The parameter, as it is read aloud. */
  label?: string
  /** In place of `label`, where the field has a name of its own. */
  name?: string
  value: number
  unit?: string
  disabled?: boolean
  onChange: (value: number) => void
}

const shown = (value: number) => String(Math.round(value * 100) / 100)

const NUMBER = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
function numberIn(entry: string): number | null {
  const text = entry.trim()
  const value = Number(text)
  return NUMBER.test(text) && Number.isFinite(value) ? value : null
}

/** A value that is read, or typed: it counts when the field is left, and Escape throws it away. */
export function NumericValue({ label = '', name, unit, disabled, onChange, ...range }: NumericValueProps) {
  const { value, min, max, step = 1 } = range
  const [entry, setEntry] = useState<string | null>(null)
  const cancelled = useRef(false)

  function leave(): void {
    const typed = cancelled.current ? null : numberIn(entry ?? '')
    cancelled.current = false
    setEntry(null)
    if (typed !== null) onChange(clampControl(typed, min, max, step))
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    event.stopPropagation()
    const { key, currentTarget } = event
    if (key === 'Enter' || key === 'Escape') {
      cancelled.current = key === 'Escape'
      currentTarget.blur()
    }
    if (key !== 'ArrowUp' && key !== 'ArrowDown') return
    event.preventDefault()
    const next = (numberIn(entry ?? '') ?? value) + (key === 'ArrowUp' ? step : -step)
    const snapped = clampControl(next, min, max, step)
    setEntry(shown(snapped))
    onChange(snapped)
  }

  return (
    <span className="numeric-value figure">
      <input
        type="text"
        inputMode="decimal"
        className="field"
        aria-label={name ?? t('{0}数值', [label])}
        disabled={disabled}
        value={entry ?? shown(value)}
        onFocus={(event) => event.currentTarget.select()}
        onChange={(event) => setEntry(event.target.value)}
        onBlur={leave}
        onKeyDown={onKeyDown}
      />
      {unit && <span>{unit}</span>}
    </span>
  )
}
