import './job-status.css'
import { t } from '../text/i18n'
import { Button } from './button'

interface JobStatusProps {
  busy: boolean
  /** Source texts; what was reached stays to be read when the work is done. */
  progress: string
  error: string
  onCancel: () => void
}

/** How far some work on the selected cards is, the way out of it, and why it failed. */
export function JobStatus({ busy, progress, error, onCancel }: JobStatusProps) {
  return (
    <>
      {progress && (
        <div className="row job-status" role="status">
          <p>{t(progress)}</p>
          {busy && (
            <Button dense onClick={onCancel}>
              {t('取消')}
            </Button>
          )}
        </div>
      )}
      {error && (
        <p className="job-error" role="alert">
          {t(error)}
        </p>
      )}
    </>
  )
}
