import { useLayoutEffect, useRef } from 'react'
import { Button } from '../../controls/button'
import { Icon, type IconName } from '../../controls/icon'
import { t } from '../../text/i18n'
import type { LoudnessFeedback } from '../track-audio'

const ICONS: Readonly<Record<LoudnessFeedback['state'], IconName>> = {
  running: 'waiting',
  success: 'selected',
  cancelled: 'some',
  warning: 'interrupted',
  error: 'failed',
}

interface OperationFeedbackProps {
  feedback: LoudnessFeedback
  progress: string
  /** The page shows other cards than those that are worked on. */
  scopeChanged: boolean
  onCancel: () => void
}

/** What became of an operation, or what it is doing. It brings itself into view. */
export function OperationFeedback({ feedback, progress, scopeChanged, onCancel }: OperationFeedbackProps) {
  const { id, ids, state, message } = feedback
  const line = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new state is to be seen
  useLayoutEffect(() => {
    line.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [id, state])
  const running = state === 'running'
  return (
    <div
      ref={line}
      className="status-line loudness-feedback"
      role={state === 'error' ? 'alert' : 'status'}
      aria-atomic
      data-state={state}
    >
      <Icon name={ICONS[state]} />
      <div>
        <p>{t((running && progress) || message)}</p>
        {running && scopeChanged && (
          <p className="note">{t('正在处理开始时选定的 {0} 首歌曲，当前列表已变化。', [ids.length])}</p>
        )}
      </div>
      {running && (
        <Button dense onClick={onCancel}>
          {t('取消')}
        </Button>
      )}
    </div>
  )
}
