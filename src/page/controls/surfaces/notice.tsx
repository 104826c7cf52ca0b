import { memo } from 'react'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import './surface.css'
import './notice.css'
import { Button } from '../button'
import { Icon } from '../icon'

interface NoticeProps {
  /** Kept in Chinese and translated when shown, so that it follows a change of language. */
  message: string
  kind?: 'info' | 'error'
  /** Without it the notice goes when its matter is over. */
  onClose?: () => void
  /** Translated by the caller. */
  actionLabel?: string
  onAction?: () => void
}

/** What just happened. Good news lies over the cards, an error floats above the footer until it is read. */
export const Notice = memo(function Notice({
  message,
  kind = 'info',
  onClose,
  actionLabel,
  onAction,
}: NoticeProps) {
  useUiPreferences()
  const error = kind === 'error'
  return (
    <div className={error ? 'notice danger afloat' : 'notice'} role={error ? 'alert' : 'status'}>
      <Icon name={error ? 'failed' : 'info'} />
      <span ref={markScrolling}>{t(message)}</span>
      {actionLabel && onAction && (
        <Button dense onClick={onAction}>
          {actionLabel}
        </Button>
      )}
      {onClose && <Button look="quiet" dense icon="close" label={t('关闭提示')} onClick={onClose} />}
    </div>
  )
})

/** Only a text that is too long for its place takes the wheel. */
function markScrolling(text: HTMLElement | null): void {
  text?.toggleAttribute('data-scrolls', text.scrollHeight > text.clientHeight)
}
