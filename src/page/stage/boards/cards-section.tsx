import type { ReactNode } from 'react'
import { cueLabel } from '#shared/show/cards'
import { t } from '../../text/i18n'
import { BoardClock } from './clock'
import type { MonitorSnapshot } from './snapshot'

interface BoardCardsProps {
  snapshot: MonitorSnapshot
  /** Says more of each card. */
  details: boolean
}

/** What plays, and what comes next. */
export function BoardCards({ snapshot: { track, nextTitle }, details }: BoardCardsProps) {
  return (
    <section className="board-cards" aria-label={t('当前曲目与下一曲')}>
      <div className="current">
        <span className="board-label">{t('当前曲目')}</span>
        <strong>{track ? cueLabel(track) : t('演出就绪')}</strong>
        {details && track?.note?.trim() && <small className="cut">{track.title}</small>}
      </div>
      <div className="next">
        <span className="board-label">{t('下一曲')}</span>
        <strong className="cut" title={nextTitle || t('暂无下一曲')}>
          {nextTitle || '—'}
        </strong>
        {details && <small className="cut">{t('当前播放列表')}</small>}
      </div>
    </section>
  )
}

/** What plays and how long it lasts, above something that needs the room. */
export function BoardStrip({ precise, children }: { precise: boolean; children: ReactNode }) {
  return (
    <div className="board-strip">
      {children}
      <BoardClock kind="remaining" precise={precise} />
    </div>
  )
}
