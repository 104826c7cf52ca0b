import { type ComponentProps, useState } from 'react'

interface MomentFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  type: 'date' | 'time'
  value: string
  /** Empty while the field holds no whole date or time. */
  onChange: (value: string) => void
}

/** A date or a time of day. What is being typed stands until the field is left, or its parts would start over. */
export function MomentField({ value, onChange, className, onBlur, ...rest }: MomentFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  return (
    <input
      // Without an end, years have six digits and take those of the month.
      max={rest.type === 'date' ? '9999-12-31' : undefined}
      {...rest}
      className={['field figure', className].filter(Boolean).join(' ')}
      value={draft ?? value}
      onChange={(event) => {
        setDraft(event.target.value)
        onChange(event.target.value)
      }}
      onBlur={(event) => {
        setDraft(null)
        onBlur?.(event)
      }}
    />
  )
}
