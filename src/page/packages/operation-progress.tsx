import { Button } from '../controls/button'
import { Icon } from '../controls/icon'
import { Progress } from '../controls/progress'
import { CLASS } from '../marks'
import { t } from '../text/i18n'
import { CancelTransferButton } from './cancel-button'
import '../controls/surfaces/surface.css'
import './operation-progress.css'

interface OperationProgressProps {
  /** Source texts, as all that it is given. */
  title: string
  message: string
  /** How much is done; without it the extent of the work is unknown. */
  progress?: { readonly done: number; readonly total: number } | undefined
  /** Where the control stands that puts the panel away. */
  hideAction?: 'icon' | 'text'
  onClose?: () => void
  onCancel?: (() => void) | undefined
  canceling?: boolean
  cancelConfirming?: boolean
  /** The work is slowed down for the music. */
  playbackProtected?: boolean
}

const HIDE = '收起进度，任务继续进行'

const bounded = ({ done, total }: { done: number; total: number }) => {
  const most = Number.isFinite(total) ? Math.max(0, total) : 0
  return { total: most, done: Math.min(most, Math.max(0, done)) }
}

/** Long work that goes on beside the show: it has no backdrop and takes no key. */
export function OperationProgress({
  title,
  message,
  progress = { done: 0, total: 0 },
  hideAction = 'icon',
  onClose,
  onCancel,
  canceling = false,
  cancelConfirming = false,
  playbackProtected = false,
}: OperationProgressProps) {
  const { done, total } = bounded(progress)
  return (
    <section className={CLASS.operationProgress} role="status" aria-atomic="true" aria-busy="true">
      <header>
        <Icon name="waiting" />
        <strong className="cut">{t(title)}</strong>
        {total > 0 && (
          <output>
            {done.toLocaleString()} / {total.toLocaleString()}
          </output>
        )}
        {hideAction === 'icon' && onClose && (
          <Button look="quiet" dense icon="close" label={t(HIDE)} onClick={onClose} />
        )}
      </header>
      <p>{t(canceling ? '正在安全取消，请稍候…' : message)}</p>
      {playbackProtected && <p>{t('当前有曲目正在播放，已启用播放优先保护，导出速度适当降低。')}</p>}
      <Progress label={t(title)} {...(total > 0 && { value: Math.round((done / total) * 100) })} />
      <small>{t('可收起进度继续操作；需要中止时，请取消任务。')}</small>
      <footer>
        {hideAction === 'text' && onClose && (
          <Button look="quiet" title={t(HIDE)} onClick={onClose}>
            {t('收起进度')}
          </Button>
        )}
        {onCancel && (
          <CancelTransferButton
            onCancel={onCancel}
            canceling={canceling}
            cancelConfirming={cancelConfirming}
          />
        )}
      </footer>
    </section>
  )
}
