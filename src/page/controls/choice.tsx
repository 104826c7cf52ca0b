import type { ComponentProps, ReactNode } from 'react'
import './choice.css'

interface ChoiceProps extends Omit<ComponentProps<'input'>, 'type' | 'onChange'> {
  children: ReactNode
}

export function CheckBox({
  children,
  onChange,
  ...rest
}: ChoiceProps & { onChange: (checked: boolean) => void }) {
  return (
    <label className="choice">
      <input {...rest} type="checkbox" onChange={(event) => onChange(event.target.checked)} />
      <span>{children}</span>
    </label>
  )
}

export function Radio({ children, onChoose, ...rest }: ChoiceProps & { name: string; onChoose: () => void }) {
  return (
    <label className="choice">
      <input {...rest} type="radio" onChange={onChoose} />
      <span>{children}</span>
    </label>
  )
}
