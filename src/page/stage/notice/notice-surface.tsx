import { memo, type SyntheticEvent, useCallback, useLayoutEffect, useRef, useState } from 'react'
import type { Observable } from '#shared/observable'
import { type MonitorNotice, monitorNoticeText } from '#shared/stage/notice'
import './notice-surface.css'
import { Button } from '../../controls/button'
import { CLASS } from '../../marks'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { fitNoticeText, type NoticeVariant } from './fit-notice-text'

/** The notice as one view shows it: hidden here, it stays everywhere else. */
export function useLocalMonitorNotice(notices: Observable<MonitorNotice | null>) {
  const sharedNotice = useObservable(notices)
  const [dismissed, setDismissed] = useState<string | null>(null)
  const dismiss = useCallback(() => setDismissed(notices.get()?.id ?? null), [notices])
  return { notice: sharedNotice?.id === dismissed ? null : sharedNotice, dismiss }
}

interface MonitorNoticeSurfaceProps {
  notice: MonitorNotice | null
  onDismiss: () => void
  variant?: NoticeVariant
}

/** A notice in letters that fill the room of the waveform. */
export const MonitorNoticeSurface = memo(function MonitorNoticeSurface({
  notice,
  onDismiss,
  variant = 'monitor',
}: MonitorNoticeSurfaceProps) {
  const surface = useRef<HTMLElement>(null)
  const text = useRef<HTMLDivElement>(null)
  useLayoutEffect(
    () => (notice ? fitNoticeText(surface.current!, text.current!, variant) : undefined),
    [notice, variant],
  )
  if (!notice) return null
  return (
    <section
      ref={surface}
      className={`notice-surface ${CLASS.monitorNotice}`}
      data-notice-variant={variant}
      role="status"
      aria-live="polite"
      aria-atomic="true"
      aria-label={t('演出通知')}
    >
      {variant !== 'main' && <small className="notice-caption">{t('演出通知')}</small>}
      <div ref={text} className="monitor-notice-text slim-bar">
        {monitorNoticeText(notice)}
      </div>
      <MonitorNoticeDismiss onDismiss={onDismiss} />
    </section>
  )
})

/** The notice beside lyrics or notes, which leave it one line. */
export function NoticeLine({ notice, onDismiss }: { notice: MonitorNotice; onDismiss: () => void }) {
  return (
    <aside className="notice-line" aria-label={t('通知')}>
      <span className="slim-bar">{monitorNoticeText(notice)}</span>
      <MonitorNoticeDismiss onDismiss={onDismiss} />
    </aside>
  )
}

const keep = (event: SyntheticEvent) => event.stopPropagation()

function MonitorNoticeDismiss({ onDismiss }: { onDismiss: () => void }) {
  return (
    <Button
      className="notice-dismiss"
      title={t('仅收起此处通知')}
      onPointerDown={keep}
      onDoubleClick={keep}
      onClick={(event) => {
        event.stopPropagation()
        onDismiss()
      }}
    >
      {t('收起')}
    </Button>
  )
}
