import { type ReactNode, useEffect, useId, useRef, useState } from 'react'
import { Button } from '../../controls/button'

/** Words behind a small button: seen while the hand or the focus is there, and kept by a click. */
export function HelpBubble({ label, children }: { label: string; children: ReactNode }) {
  const id = useId()
  const area = useRef<HTMLSpanElement>(null)
  const [near, setNear] = useState(false)
  const [pinned, setPinned] = useState(false)
  const open = near || pinned

  useEffect(() => {
    if (!pinned) return
    const press = ({ target }: PointerEvent) => {
      if (!area.current?.contains(target as Node)) setPinned(false)
    }
    window.addEventListener('pointerdown', press, true)
    return () => window.removeEventListener('pointerdown', press, true)
  }, [pinned])

  return (
    <span
      ref={area}
      className="help-bubble"
      onPointerEnter={() => setNear(true)}
      onPointerLeave={() => setNear(false)}
    >
      <Button
        look="quiet"
        dense
        icon="info"
        label={label}
        title=""
        aria-expanded={open}
        aria-describedby={open ? id : undefined}
        onFocus={() => setNear(true)}
        onBlur={() => setNear(false)}
        onClick={() => setPinned(!pinned)}
        onKeyDown={(event) => {
          if (event.key !== 'Escape' || !open) return
          event.stopPropagation()
          setPinned(false)
          setNear(false)
        }}
      />
      {open && (
        <span id={id} role="tooltip" className="help-words">
          {children}
        </span>
      )}
    </span>
  )
}
