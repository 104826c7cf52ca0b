import type { ComponentProps } from 'react'
import { t } from '../text/i18n'
import { Select } from './field'

interface ListChoiceProps<Value> extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /** A source text, as the accessible name. */
  title: string
  /** Where the title alone would say too little to somebody who hears it. */
  name?: string
  value: Value
  options: readonly { readonly value: Value; readonly label: string; readonly disabled?: boolean }[]
  onChoose: (value: Value) => void
}

/** A list of choices under its title. */
export function ListChoice<Value extends string | number>({
  title,
  name = title,
  value,
  options,
  onChoose,
  ...rest
}: ListChoiceProps<Value>) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control lies in the Select
    <label className="list-choice">
      <span>{t(title)}</span>
      <Select
        {...rest}
        aria-label={t(name)}
        value={value}
        onChange={(event) => onChoose(options[event.target.selectedIndex]!.value)}
      >
        {options.map((option) => (
          <option key={option.value} value={option.value} disabled={option.disabled}>
            {option.label}
          </option>
        ))}
      </Select>
    </label>
  )
}
