import { type ComponentProps, type KeyboardEvent, type ReactNode, useId, useRef } from 'react'
import { useEscape } from '../../escape'
import { CLASS } from '../../marks'
import { t } from '../../text/i18n'
import './surface.css'
import './dialog.css'
import { Button } from '../button'
import { type FirstFocus, keepFocusInside, useDialogFocus } from './dialog-focus'

export interface DialogProps extends Omit<ComponentProps<'div'>, 'ref' | 'title' | 'role'> {
  eyebrow: ReactNode
  title: ReactNode
  onClose: () => void
  /** Work runs that closing would cut off: nothing closes the dialog meanwhile. */
  busy?: boolean
  /** A press beside it leaves it open. */
  stays?: boolean
  /** What the button in the header does, when it only puts the dialog away; null when it has none. */
  closeLabel?: string | null
  /** What has the focus at first; by default the first control. */
  firstFocus?: FirstFocus
  backdrop?: typeof CLASS.dialogBackdrop | typeof CLASS.supportBackdrop
}

/**
 * The frame of every dialog. Place it directly in the shell or in the body: only there the header
 * notices that it is covered and lets go of the window.
 */
export function Dialog(props: DialogProps) {
  const { eyebrow, title, onClose, busy = false, stays = false, closeLabel = t('关闭') } = props
  const { firstFocus, backdrop = CLASS.dialogBackdrop } = props
  const { className, children, onKeyDown, ...rest } = omitFrame(props)
  const box = useRef<HTMLDivElement>(null)
  const titleId = useId()
  useDialogFocus(box, firstFocus)
  useEscape(onClose, { busy, surface: box })

  function press(event: KeyboardEvent<HTMLDivElement>) {
    onKeyDown?.(event)
    // Keys of a dialog that was opened from this one come here too, through its owner.
    const isOwn = event.currentTarget.contains(event.target as Node)
    if (isOwn && !event.defaultPrevented) keepFocusInside(event, event.currentTarget)
  }

  return (
    <div
      className={`backdrop ${backdrop}`}
      onPointerDown={(event) => {
        if (event.target === event.currentTarget && !busy && !stays) onClose()
      }}
    >
      <div
        {...rest}
        ref={box}
        role="dialog"
        aria-modal="true"
        aria-labelledby={titleId}
        tabIndex={-1}
        className={['dialog', className].filter(Boolean).join(' ')}
        onKeyDown={press}
      >
        <header>
          <div>
            <p className="eyebrow">{eyebrow}</p>
            <h1 className="title" id={titleId}>
              {title}
            </h1>
          </div>
          {closeLabel && (
            <Button look="quiet" icon="close" label={closeLabel} disabled={busy} onClick={onClose} />
          )}
        </header>
        {children}
      </div>
    </div>
  )
}

function omitFrame(props: DialogProps) {
  const { eyebrow, title, onClose, busy, stays, closeLabel, firstFocus, backdrop, ...rest } = props
  return rest
}
