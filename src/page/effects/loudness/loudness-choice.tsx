import type { ComponentProps } from 'react'
import { Select } from '../../controls/field'
import { t } from '../../text/i18n'

interface LoudnessChoiceProps<Value> extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /** A source text, as the accessible name. */
  title: string
  name: string
  value: Value
  options: readonly { readonly value: Value; readonly label: string }[]
  onChoose: (value: Value) => void
}

/** A list of choices under its title. */
export function LoudnessChoice<Value extends string | number>({
  title,
  name,
  value,
  options,
  onChoose,
  ...rest
}: LoudnessChoiceProps<Value>) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select
    <label className="loudness-choice">
      <span>{t(title)}</span>
      <Select
        {...rest}
        aria-label={t(name)}
        value={value}
        onChange={(event) => onChoose(options[event.target.selectedIndex]!.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value}>
            {option.label}
          </option>
        ))}
      </Select>
    </label>
  )
}
