import { type ComponentProps, type RefObject, useRef } from 'react'
import { t } from '../../text/i18n'
import './surface.css'
import './popover.css'
import { Button } from '../button'
import type { Beside } from './clamp-to-window'
import { useDismiss } from './use-dismiss'
import { type Place, usePlacement } from './use-placement'

interface PopoverProps extends Omit<ComponentProps<'div'>, 'ref' | 'title'> {
  title: string
  place: Place
  /** The button that opens and closes it, when it is not the place. */
  opener?: RefObject<HTMLElement | null>
  /** How it stands beside its place. */
  beside?: Beside
  onClose: () => void
}

/** A few controls or facts that belong to one place of the window. Exists while it is open. */
export function Popover(props: PopoverProps) {
  const { title, place, opener, beside, onClose, className, children, ...rest } = props
  const surface = useRef<HTMLDivElement>(null)
  usePlacement(surface, place, beside)
  useDismiss(surface, onClose, opener ?? ('current' in place ? place : undefined))
  return (
    <div
      role="dialog"
      {...rest}
      ref={surface}
      className={['popover floating', className].filter(Boolean).join(' ')}
      aria-label={title}
    >
      <header>
        <span className="cut">{title}</span>
        <Button look="quiet" dense icon="close" label={t('关闭')} onClick={onClose} />
      </header>
      {children}
    </div>
  )
}
