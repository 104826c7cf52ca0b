import { type ReactNode, useId } from 'react'
import { clamp } from '#shared/values'
import { NumberField, TextField } from '../../controls/field'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { withPlainSigns } from '../plain-signs'

function Row({
  title,
  hint,
  children,
}: {
  title: string
  hint?: string
  children: (id: string) => ReactNode
}) {
  const id = useId()
  return (
    <div className="list-choice">
      <label htmlFor={id}>{t(title)}</label>
      {children(id)}
      {hint && (
        <small className="note" id={`${id}-hint`}>
          {t(hint)}
        </small>
      )}
    </div>
  )
}

interface AmountProps {
  title: string
  hint?: string
  value: number
  lowest: number
  highest: number
  step?: number
  /** What an emptied field means, and a 0 where that is no value. */
  emptied: number
  disabled: boolean
  onChange: (value: number) => void
}

export function Amount({ title, hint, value, lowest, highest, step = 1, emptied, ...rest }: AmountProps) {
  const { disabled, onChange } = rest
  const isNone = (typed: number) => typed === 0 && (lowest > 0 || highest < 0)
  return (
    <Row title={title} {...(hint && { hint })}>
      {(id) => (
        <NumberField
          id={id}
          aria-describedby={hint && `${id}-hint`}
          min={lowest}
          max={highest}
          step={step}
          value={value}
          disabled={disabled}
          onChange={(typed) => onChange(isNone(typed) ? emptied : clamp(typed, lowest, highest))}
          onInput={({ currentTarget }) => {
            if (currentTarget.value === '') onChange(emptied)
          }}
        />
      )}
    </Row>
  )
}

interface StartProps {
  title: string
  hint: string
  field: 'offset' | 'outputOffset'
  placeholder: string
  disabled: boolean
}

/** A start timecode is kept as it is typed, and judged when it is used. */
export function StartTimecode({ title, hint, field, placeholder, disabled }: StartProps) {
  const { control } = usePlayer()
  const value = useObservable(control.settings, (settings) => settings.value[field])
  return (
    <Row title={title} hint={hint}>
      {(id) => (
        <TextField
          id={id}
          className="figure"
          aria-describedby={`${id}-hint`}
          maxLength={11}
          placeholder={placeholder}
          spellCheck={false}
          autoComplete="off"
          value={value}
          disabled={disabled}
          onChange={(text) => control.change({ [field]: text })}
          onBlur={() => {
            const plain = withPlainSigns(value)
            if (plain !== value) control.change({ [field]: plain })
          }}
        />
      )}
    </Row>
  )
}
