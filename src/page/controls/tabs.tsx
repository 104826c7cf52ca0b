import type { ComponentProps, KeyboardEvent } from 'react'
import './tabs.css'

interface TabsProps<Id extends string> extends Omit<ComponentProps<'div'>, 'onSelect'> {
  /** The accessible name of the bar. */
  label: string
  /** Tab and panel are known as `${name}-tab-${id}` and `${name}-panel-${id}`. */
  name: string
  tabs: readonly { id: Id; title: string }[]
  active: Id
  onSelect: (id: Id) => void
}

/** A bar of tabs of which the Tab key reaches the active one; arrows, Home and End go on from there. */
export function Tabs<Id extends string>({ label, name, tabs, active, onSelect, ...rest }: TabsProps<Id>) {
  function move(event: KeyboardEvent<HTMLDivElement>) {
    const at = tabs.findIndex(({ id }) => id === active)
    const next = { ArrowLeft: at - 1, ArrowRight: at + 1, Home: 0, End: tabs.length - 1 }[event.key]
    if (next === undefined || !(event.target as Element).closest('[role="tab"]')) return
    event.preventDefault()
    event.stopPropagation()
    const index = (next + tabs.length) % tabs.length
    onSelect(tabs[index]!.id)
    const button = event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')[index]
    button?.focus({ preventScroll: true })
    button?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }

  return (
    <div {...rest} className="tabs" role="tablist" aria-label={label} onKeyDown={move}>
      {tabs.map(({ id, title }) => (
        <button
          key={id}
          type="button"
          role="tab"
          id={`${name}-tab-${id}`}
          aria-controls={`${name}-panel-${id}`}
          className="tab"
          aria-selected={id === active}
          tabIndex={id === active ? 0 : -1}
          onClick={(event) => {
            onSelect(id)
            event.currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' })
          }}
        >
          {title}
        </button>
      ))}
    </div>
  )
}
