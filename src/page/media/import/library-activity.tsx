import { memo } from 'react'
import { Button } from '../../controls/button'
import { Progress } from '../../controls/progress'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { ImportProgress } from './import-host'
import './library-activity.css'

interface LibraryActivityProps {
  progress: ImportProgress
  onCancel?: () => void
  /** Puts the progress away; the import goes on. */
  onClose?: () => void
  hidden?: boolean
  onReopen?: () => void
}

const count = (value: number | undefined) => (Number.isSafeInteger(value) ? Math.max(0, value!) : 0)

/** How far an import is, in the place of the show's status. */
export const LibraryActivity = memo(function LibraryActivity(props: LibraryActivityProps) {
  const { progress, onCancel, onClose, hidden = false, onReopen } = props
  useUiPreferences()
  const total = count(progress.total)
  const done = Math.min(total, count(progress.done))
  const label = `${t(progress.phase === 'checking' ? '正在检查' : '正在导入')} ${done}/${total}`
  return (
    <div className="library-activity" data-audio-import-progress={progress.phase}>
      {hidden && onReopen ? (
        <Button look="quiet" dense aria-label={`${label}，${t('查看进度')}`} onClick={onReopen}>
          {label}
        </Button>
      ) : (
        <>
          <Progress {...(total > 0 && { value: (done / total) * 100 })} />
          <span className="figures" role="status" aria-atomic="true">
            {label}
          </span>
        </>
      )}
      {!hidden && onCancel && <CancelButton {...progress} onCancel={onCancel} />}
      {!hidden && onClose && (
        <Button look="quiet" dense icon="close" label={t('收起进度，任务继续进行')} onClick={onClose} />
      )}
    </div>
  )
})

type CancelProps = Pick<ImportProgress, 'canceling' | 'cancelConfirming' | 'cancelPending'> & {
  onCancel: () => void
}

function CancelButton({ canceling, cancelConfirming, cancelPending, onCancel }: CancelProps) {
  const text = cancelConfirming ? '正在确认…' : cancelPending ? '重试取消' : canceling ? '正在取消…' : '取消'
  return (
    <Button
      dense
      label={t(cancelPending ? '再次确认取消' : '取消导入')}
      title={cancelPending ? t('正在等待文件操作安全结束，已完成的音乐会保留。可再次确认取消。') : undefined}
      disabled={cancelConfirming || (canceling && !cancelPending)}
      onClick={onCancel}
    >
      {t(text)}
    </Button>
  )
}
