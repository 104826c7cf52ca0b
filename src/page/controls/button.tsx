import type { ComponentProps, ReactNode } from 'react'
import './button.css'
import { Icon, type IconName } from './icon'

export interface ButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** `primary` is the one that matters in its place, `danger` destroys something, `quiet` has no ground at rest. */
  look?: 'plain' | 'primary' | 'quiet' | 'danger'
  /** For bars. */
  dense?: boolean
  icon?: IconName
  /** A button that switches something on and off. */
  pressed?: boolean | 'mixed'
  /** Its work is under way: the text says what, a line runs along the foot. */
  busy?: boolean
  /** Without a text the button is its icon alone and takes `label` as name and tooltip. */
  label?: string
  children?: ReactNode
}

export function Button({
  look = 'plain',
  dense = false,
  icon,
  pressed,
  busy = false,
  label,
  className,
  children,
  ...rest
}: ButtonProps) {
  const classes = [
    'button',
    look !== 'plain' && look,
    dense && 'dense',
    children === undefined && 'icon-only',
    className,
  ]
  return (
    <button
      type="button"
      aria-pressed={pressed}
      aria-busy={busy || undefined}
      aria-label={label}
      title={children === undefined ? label : undefined}
      {...rest}
      className={classes.filter(Boolean).join(' ')}
    >
      {icon && <Icon name={icon} />}
      {children !== undefined && <span className="cut">{children}</span>}
    </button>
  )
}
