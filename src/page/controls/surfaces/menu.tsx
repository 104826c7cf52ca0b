import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useRef,
} from 'react'
import './surface.css'
import './menu.css'
import { Icon, type IconName } from '../icon'
import { useDismiss } from './use-dismiss'
import { type Place, usePlacement } from './use-placement'

interface MenuProps extends Omit<ComponentProps<'div'>, 'ref'> {
  /** The accessible name. */
  label: string
  place: Place
  /** The button that opens and closes it, when it is not the place. */
  opener?: RefObject<HTMLElement | null>
  onClose: () => void
}

/** Exists while it is open. The arrow keys walk through its entries. */
export function Menu({ label, place, opener, onClose, className, children, ...rest }: MenuProps) {
  const surface = useRef<HTMLDivElement>(null)
  usePlacement(surface, place)
  useDismiss(surface, onClose, opener ?? ('current' in place ? place : undefined))
  useEffect(() => entries(surface.current)[0]?.focus({ preventScroll: true }), [])

  function walk(event: KeyboardEvent) {
    const items = entries(surface.current)
    const at = items.indexOf(event.target as HTMLElement)
    const next = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 }[event.key]
    if (next === undefined || items.length === 0) return
    event.preventDefault()
    items.at(next % items.length)?.focus()
  }

  return (
    <div
      role="menu"
      {...rest}
      ref={surface}
      className={['menu floating', className].filter(Boolean).join(' ')}
      aria-label={label}
      onKeyDown={walk}
    >
      {children}
    </div>
  )
}

const entries = (menu: HTMLElement | null) =>
  Array.from(menu?.querySelectorAll<HTMLElement>('.menu-item:not(:disabled)') ?? [])

interface MenuItemProps extends Omit<ComponentProps<'button'>, 'children'> {
  icon?: IconName
  /** An entry that is on, off, or on for some of what it concerns. */
  checked?: boolean | 'mixed'
  /** The same for an entry that is a button of its own and not one of a set. */
  pressed?: boolean
  danger?: boolean
  children: ReactNode
}

export function MenuItem({ icon, checked, pressed, danger, className, children, ...rest }: MenuItemProps) {
  const state = checked ?? pressed
  return (
    <button
      type="button"
      {...(checked === undefined
        ? { role: 'menuitem' }
        : { role: 'menuitemcheckbox', 'aria-checked': checked })}
      aria-pressed={pressed}
      {...rest}
      className={['menu-item', danger && 'danger', className].filter(Boolean).join(' ')}
    >
      {icon && <Icon name={icon} />}
      <span className="cut">{children}</span>
      {state && <Icon name={state === 'mixed' ? 'some' : 'check'} className="icon state" />}
    </button>
  )
}
