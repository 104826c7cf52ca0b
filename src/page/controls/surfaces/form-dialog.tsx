import type { ReactNode } from 'react'
import { t } from '../../text/i18n'
import { Button } from '../button'
import { Dialog, type DialogProps } from './dialog'
import { DialogError } from './dialog-error'
import type { FirstFocus } from './dialog-focus'

interface FormDialogProps extends DialogProps {
  /** What the confirming button says. */
  confirm: string
  /** It destroys something: the dialog opens on "cancel". */
  danger?: boolean
  disabled?: boolean
  /** Why it could not be done. */
  error?: string
  /** Further buttons, before the usual two. */
  more?: ReactNode
  onConfirm: () => void
}

const onCancel: FirstFocus = (box) => box.querySelector<HTMLElement>('footer [type="button"]')

/** A question with "cancel" and one way to answer it. Enter answers too, unless another button has the focus. */
export function FormDialog(props: FormDialogProps) {
  const {
    confirm,
    danger = false,
    disabled = false,
    error = '',
    more,
    onConfirm,
    children,
    ...dialog
  } = props
  const { busy = false, onClose } = dialog
  return (
    <Dialog {...(danger && { firstFocus: onCancel })} {...dialog}>
      <form
        onSubmit={(event) => {
          event.preventDefault()
          onConfirm()
        }}
      >
        <div className="dialog-body">{children}</div>
        <DialogError error={error} />
        <footer>
          {more}
          <Button disabled={busy} onClick={onClose}>
            {t('取消')}
          </Button>
          <Button type="submit" look={danger ? 'danger' : 'primary'} busy={busy} disabled={busy || disabled}>
            {busy ? t('处理中…') : confirm}
          </Button>
        </footer>
      </form>
    </Dialog>
  )
}
