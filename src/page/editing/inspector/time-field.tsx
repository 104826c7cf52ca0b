import { type KeyboardEvent, useRef, useState } from 'react'
import '../../controls/field.css'
import { MARK, marked } from '../../marks'
import { cueInputValue, parseCueInput } from './cue-time'

interface CueTimeInputProps {
  /** The accessible name. */
  label: string
  seconds: number
  disabled: boolean
  onCommit: (seconds: number) => void
}

/**
 * Minutes and seconds of a cue point. It shows whole seconds of a finer point, so only a text that was changed
 * counts: to walk through the field changes nothing.
 */
export function CueTimeInput({ label, seconds, disabled, onCommit }: CueTimeInputProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const before = useRef('')

  function leave(): void {
    const typed = draft !== null && draft !== before.current ? parseCueInput(draft) : undefined
    setDraft(null)
    if (typed !== undefined) onCommit(typed)
  }

  function press(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // As if nothing had been typed.
    if (event.key === 'Escape') before.current = draft ?? ''
    event.currentTarget.blur()
  }

  return (
    <input
      type="text"
      inputMode="numeric"
      className="field time figure"
      {...marked(MARK.keyExempt)}
      aria-label={label}
      value={draft ?? cueInputValue(seconds)}
      disabled={disabled}
      onFocus={(event) => {
        before.current = cueInputValue(seconds)
        setDraft(before.current)
        event.currentTarget.select()
      }}
      onChange={(event) => setDraft(event.target.value)}
      onKeyDown={press}
      onBlur={leave}
    />
  )
}
