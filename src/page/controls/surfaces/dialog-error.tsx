import { t } from '../../text/i18n'
import { Icon } from '../icon'

/** What keeps a dialog from being confirmed, between its content and its buttons; a source text, empty for nothing. */
export function DialogError({ error }: { error: string }) {
  if (!error) return null
  return (
    <p className="row dialog-error" role="alert">
      <Icon name="failed" />
      <span>{t(error)}</span>
    </p>
  )
}
