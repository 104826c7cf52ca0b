import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { MARK, marked } from '../marks'
import { t } from '../text/i18n'
import './surfaces/surface.css'
import './surfaces/menu.css'
import './button.css'
import { Icon } from './icon'
import { WINDOW_MARGIN } from './surfaces/clamp-to-window'
import { useDismiss } from './surfaces/use-dismiss'
import { usePlacement } from './surfaces/use-placement'

/** Between the button and its list. */
const GAP = 4

interface Option<Value> {
  value: Value
  /** A source text for `t`. */
  label: string
}

interface MenuSelectProps<Value> {
  value: Value
  options: readonly Option<Value>[]
  onChange: (value: Value) => void
  ariaLabel: string
  /** A narrow, centred list for short entries. */
  compact?: boolean
  disabled?: boolean
  /** The list is opened: whoever keeps the options may renew them. */
  onOpen?: () => void
}

/** A compact list of choices for bars. Arrow keys choose at once, around both ends. */
export function MenuSelect<Value extends string | number>(props: MenuSelectProps<Value>) {
  const { value, options, onChange, ariaLabel, compact = false, disabled = false, onOpen } = props
  const [open, setOpen] = useState(false)
  const control = useRef<HTMLSpanElement>(null)
  const at = options.findIndex((option) => option.value === value)

  function show(next: boolean) {
    if (next && !open) onOpen?.()
    setOpen(next)
  }

  function press(event: KeyboardEvent) {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    onChange(options[(Math.max(0, at) + step + options.length) % options.length]!.value)
    show(true)
  }

  return (
    <span className="menu-select" ref={control} {...marked(MARK.keyExempt)}>
      <button
        type="button"
        className={compact ? 'button quiet dense figure' : 'button dense'}
        aria-label={ariaLabel}
        aria-haspopup="listbox"
        aria-expanded={open}
        disabled={disabled}
        onClick={() => show(!open)}
        onKeyDown={press}
      >
        <span className="cut">{t(options[Math.max(0, at)]!.label)}</span>
        {!compact && <Icon name="down" />}
      </button>
      {open && (
        <OptionList
          // Placed anew when it gets longer: it would come to lie over its button, under a second click.
          key={options.length}
          {...props}
          control={control}
          onChange={(chosen) => {
            onChange(chosen)
            setOpen(false)
          }}
          onClose={() => setOpen(false)}
        />
      )}
    </span>
  )
}

interface OptionListProps<Value> extends MenuSelectProps<Value> {
  control: RefObject<HTMLElement | null>
  onClose: () => void
}

function OptionList<Value extends string | number>(props: OptionListProps<Value>) {
  const { value, options, onChange, ariaLabel, compact, control, onClose } = props
  const list = useRef<HTMLDivElement>(null)
  // Longer than the room beside its button, it scrolls: a second click must not choose what lies over the button.
  useLayoutEffect(() => {
    const { top, bottom } = control.current!.getBoundingClientRect()
    const { innerHeight } = control.current!.ownerDocument.defaultView!
    const room = Math.floor(Math.max(top, innerHeight - bottom))
    list.current!.style.maxHeight = `${room - GAP - WINDOW_MARGIN}px`
  }, [control])
  usePlacement(list, control, { gap: GAP })
  useDismiss(control, onClose)
  const at = options.findIndex((option) => option.value === value)
  // In a low window not all of them are in view.
  useLayoutEffect(() => {
    const box = list.current!
    const chosen = box.children[at] as HTMLElement | undefined
    if (chosen) box.scrollTop = chosen.offsetTop - (box.clientHeight - chosen.offsetHeight) / 2
  }, [at])
  return (
    <div
      ref={list}
      role="listbox"
      aria-label={ariaLabel}
      className={compact ? 'menu floating compact' : 'menu floating'}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          role="option"
          className="menu-item"
          value={option.value}
          aria-selected={option.value === value}
          onClick={() => onChange(option.value)}
        >
          <span className="cut">{t(option.label)}</span>
          {option.value === value && <Icon name="check" className="icon state" />}
        </button>
      ))}
    </div>
  )
}
