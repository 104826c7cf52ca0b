import { StatusDot } from '../../controls/badge'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/** Whether a plan would start now, and by which clock. */
export function ServiceLine({ enabled }: { enabled: boolean }) {
  const { ready, clockResetRequired } = useObservable(usePlayer().schedule.status)
  const running = enabled && ready && !clockResetRequired
  const text = clockResetRequired
    ? '系统时间已回拨，定时播放已暂停'
    : running
      ? '定时服务运行中'
      : enabled
        ? '等待播放器就绪'
        : '定时服务已关闭'
  return (
    <p className="schedule-service" role="status">
      <StatusDot on={running} />
      {t(text)}
      <small className="note">{Intl.DateTimeFormat().resolvedOptions().timeZone}</small>
    </p>
  )
}
