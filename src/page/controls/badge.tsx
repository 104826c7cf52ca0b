import type { CSSProperties, ReactNode } from 'react'
import './badge.css'

export function Badge({ kind, children }: { kind?: 'warn' | 'danger'; children: ReactNode }) {
  return <span className={kind ? `badge ${kind}` : 'badge'}>{children}</span>
}

/** Filled while something runs, hollow while it doesn't; the word beside it says which. */
export function StatusDot({ on = true, colour }: { on?: boolean; colour?: string }) {
  return (
    <i
      className={on ? 'dot' : 'dot hollow'}
      style={colour ? ({ '--dot': colour } as CSSProperties) : undefined}
      aria-hidden="true"
    />
  )
}
