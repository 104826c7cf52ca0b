import { useState } from 'react'
import { Button } from '../../controls/button'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { momentText } from '../moment'

/** What the clock or the ledger has done last, and the way back when the clock stands behind what was played. */
export function ClockTrouble() {
  const { schedule, desktop } = usePlayer()
  const { recovery, clockResetRequired } = useObservable(schedule.status)
  const [busy, setBusy] = useState(false)
  const [failed, setFailed] = useState(false)

  async function reset(): Promise<void> {
    setBusy(true)
    setFailed(false)
    try {
      await desktop?.ombrixProSchedule.resetClock()
    } catch {
      setFailed(true)
    } finally {
      setBusy(false)
    }
  }

  return (
    <>
      {recovery && (
        <p className="note" role="status">
          {momentText(recovery.at)} · {t(recovery.message)}
        </p>
      )}
      {clockResetRequired && (
        <Button className="schedule-add" disabled={busy} onClick={() => void reset()}>
          {t('重置定时播放时钟')}
        </Button>
      )}
      {failed && (
        <p className="told error" role="alert">
          {t('定时记录保存失败，请稍后重试。')}
        </p>
      )}
    </>
  )
}
