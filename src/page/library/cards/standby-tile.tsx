import type { CSSProperties } from 'react'
import { StatusDot } from '../../controls/badge'
import { Icon } from '../../controls/icon'
import { ATTRIBUTE, MARK, marked } from '../../marks'
import type { StandbyPlaybackStatus } from '../../player/order/standby-status'
import { t } from '../../text/i18n'
import './standby-tile.css'

interface StandbyPlaybackCardProps {
  status: StandbyPlaybackStatus
  /** Its row, in the list. */
  row?: CSSProperties
}

/** Standby music that sounds, shown beside the card that it came from. A sign, not a card: nothing can be done to it. */
export function StandbyPlaybackCard({ status: { id, title, playing }, row }: StandbyPlaybackCardProps) {
  const name = t('候场：{0}', [title])
  return (
    <div
      role="status"
      {...{ [ATTRIBUTE.standbyStatus]: id }}
      {...marked(MARK.keyExempt)}
      className={['standby-tile', row && 'in-list', !playing && 'paused'].filter(Boolean).join(' ')}
      style={row}
      aria-label={`${name} · ${t(playing ? '播放中' : '已暂停')}`}
      title={`${name} · ${t('播放状态提示，不占用音乐卡片')}`}
    >
      <Icon name="record" className="sign" />
      <div>
        <strong>{name}</strong>
        <small>
          <StatusDot on={playing} />
          <span className="cut">{t(playing ? '正在候场' : '候场已暂停')}</span>
        </small>
      </div>
    </div>
  )
}
