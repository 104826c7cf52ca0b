import { type ComponentProps, useState } from 'react'
import './field.css'
import { Icon } from './icon'

interface TextFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: string
  onChange: (value: string) => void
  invalid?: boolean
}

export function TextField({ value, onChange, invalid = false, className, ...rest }: TextFieldProps) {
  return (
    <input
      type="text"
      {...rest}
      className={['field', className].filter(Boolean).join(' ')}
      aria-invalid={invalid || undefined}
      value={value}
      onChange={(event) => onChange(event.target.value)}
    />
  )
}

interface NumberFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  value: number
  /** Called with every number that is typed; the owner keeps it within its bounds. */
  onChange: (value: number) => void
}

/** Shows what is being typed until the field is left, so that a bound never rewrites half a number. */
export function NumberField({ value, onChange, className, onBlur, ...rest }: NumberFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  return (
    <input
      {...rest}
      type="number"
      className={['field figure', className].filter(Boolean).join(' ')}
      value={draft ?? value}
      onChange={(event) => {
        setDraft(event.target.value)
        if (Number.isFinite(event.target.valueAsNumber)) onChange(event.target.valueAsNumber)
      }}
      onBlur={(event) => {
        setDraft(null)
        onBlur?.(event)
      }}
    />
  )
}

/** The platform's own list: it stays usable where a drawn one would be cut off, and in every window. */
export function Select({ children, ...rest }: ComponentProps<'select'>) {
  return (
    <span className="select">
      <select {...rest}>{children}</select>
      <Icon name="down" />
    </span>
  )
}
