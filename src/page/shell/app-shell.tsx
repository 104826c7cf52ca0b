import type { ComponentProps } from 'react'
import { CLASS } from '../marks'

export function AppShell({ className, ...rest }: ComponentProps<'div'>) {
  return <div {...rest} className={[CLASS.shell, className].filter(Boolean).join(' ')} />
}
