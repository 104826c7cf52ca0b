import './recorder.css'
import { t } from '../text/i18n'

interface ShortcutFeedbackProps {
  /** Source texts, or texts that are translated already. */
  message?: string | undefined
  error?: boolean
  /** Said while there is no message. */
  fallback?: string | undefined
}

/** The line under a recorder. It keeps its height when there is nothing to say. */
export function ShortcutFeedback({ message, error = false, fallback }: ShortcutFeedbackProps) {
  const look = message && (error ? 'error' : 'told')
  return (
    <p className={['shortcut-feedback', look].filter(Boolean).join(' ')} role="status" aria-live="polite">
      {message ? (
        <>
          <span aria-hidden="true">{error ? '! ' : '✓ '}</span>
          {t(message)}
        </>
      ) : fallback ? (
        t(fallback)
      ) : (
        '\u00a0'
      )}
    </p>
  )
}
