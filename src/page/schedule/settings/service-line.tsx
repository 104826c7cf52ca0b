import { StatusDot } from '../../controls/badge'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'

/** Why no plan starts until the operator does something about it, as a source text; null while plans start. */
export function useStandstill(): string | null {
  const { schedule } = usePlayer()
  const enabled = useObservable(schedule.plans, ({ value }) => value.enabled)
  const clockResetRequired = useObservable(schedule.status, (status) => status.clockResetRequired)
  if (clockResetRequired) return '系统时间已回拨，定时播放已暂停'
  return enabled ? null : '定时服务已关闭'
}

/** Whether a plan would start now, and by which clock. */
export function ServiceLine() {
  const ready = useObservable(usePlayer().schedule.status, (status) => status.ready)
  const standstill = useStandstill()
  return (
    <p className="status-line" role="status">
      <StatusDot on={ready && !standstill} />
      {t(standstill ?? (ready ? '定时服务运行中' : '等待播放器就绪'))}
      <small className="note">{Intl.DateTimeFormat().resolvedOptions().timeZone}</small>
    </p>
  )
}
