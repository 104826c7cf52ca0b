import { useId } from 'react'
import './switch.css'
import { Badge } from './badge'

interface SwitchProps {
  label: string
  on: boolean | 'mixed'
  onChange: (on: boolean) => void
  disabled?: boolean
  describedBy?: string
}

export function Switch({ label, on, onChange, disabled, describedBy }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      className="switch"
      aria-checked={on}
      aria-label={label}
      aria-describedby={describedBy}
      disabled={disabled}
      onClick={() => onChange(on !== true)}
    />
  )
}

interface SwitchRowProps extends Omit<SwitchProps, 'label' | 'describedBy'> {
  title: string
  hint: string
  /** A word about the setting, beside its title. */
  badge?: string
  /** Where the switch needs another name than the title. */
  label?: string
}

/** One setting: a title, what it does, and its switch. */
export function SwitchRow({ title, hint, badge, label = title, ...rest }: SwitchRowProps) {
  const hintId = useId()
  return (
    <div className="switch-row">
      <div>
        <strong>{title}</strong> {badge && <Badge>{badge}</Badge>}
        <p id={hintId}>{hint}</p>
      </div>
      <Switch {...rest} label={label} describedBy={hintId} />
    </div>
  )
}
