import { useEffect, useMemo, useState } from 'react'
import type { AudioTrack } from '#shared/show/records'
import { Button } from '../controls/button'
import { MARK, marked } from '../marks'
import { isForMain } from '../player/order/scheduled-run'
import { usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { useObservable } from '../use-observable'
import {
  countdownScheduleRules,
  firstPlannedCard,
  nextPlannedStart,
  scheduleCountdownText,
} from './coming-starts'
import './countdown.css'
import { momentText } from './moment'

/** How long until the next plan starts, at the foot of the window; nothing where none is to come. */
export function ProScheduleCountdown() {
  useUiPreferences()
  const player = usePlayer()
  const plans = useObservable(player.schedule.plans, ({ value }) => value)
  const status = useObservable(player.schedule.status)
  const projects = usePlayerState((state) => state.projects)
  const monitorSettings = usePlayerState((state) => state.monitorSettings)
  const monitorSettingsReady = usePlayerState((state) => state.monitorSettingsReady)
  const rules = useMemo(() => {
    const inHall = (track: AudioTrack) => isForMain({ monitorSettings, monitorSettingsReady }, track)
    return countdownScheduleRules(plans, projects, inHall)
  }, [plans, projects, monitorSettings, monitorSettingsReady])

  const stopped = !status.ready || !status.enabled || status.clockResetRequired
  const [now, setNow] = useState(player.env.wallClock)
  const next = nextPlannedStart(rules, now, status.claimedThrough)
  /** Whether the Player would refuse that plan's card now. */
  const refused = usePlayerState((state) => {
    const card = next && firstPlannedCard(next.rule, projects, (track) => isForMain(state, track))
    return state.restore !== 'done' || (!!card && player.guards.start(card, 'request', 'schedule') !== null)
  })
  const suspended = stopped || refused
  const ticks = next !== null && !suspended
  useSeconds(ticks, setNow, [rules, status.claimedThrough, status.recovery?.at, suspended])

  const playing = usePlayerState(({ scheduledRun }) => {
    const card = player.ops.readDecks().find(({ id }) => id === scheduledRun?.currentId)
    return card?.bus === 'main' && card.phase === 'sounding' ? (scheduledRun?.title ?? null) : null
  })
  if (!next && playing === null && !status.clockResetRequired) return null

  const paused = status.clockResetRequired || (next !== null && suspended)
  const value = paused ? t('已暂停') : next ? scheduleCountdownText(next.at, now) : t('播放中')
  const hints = [
    next && `${t('下一次定时：{0}', [next.rule.title])} · ${momentText(next.at)}`,
    playing !== null && t('定时正在播放：{0}', [playing || t('定时播放')]),
    next && suspended && t('本机定时暂不执行'),
    t('点击打开定时播放设置'),
  ]
  return (
    <Button
      {...marked(MARK.keyExempt)}
      look="quiet"
      dense
      className="schedule-countdown"
      data-playing={playing !== null || undefined}
      data-paused={paused || undefined}
      aria-label={[t('定时播放倒计时'), value, next?.rule.title].filter(Boolean).join(' · ')}
      title={hints.filter(Boolean).join('\n')}
      onClick={() => player.ops.openProSettings('schedule')}
    >
      {t('定时')} <strong className="figure">{value}</strong>
    </Button>
  )
}

/** Reads the clock when something has changed, and each second while it runs; never in a window that can't be seen. */
function useSeconds(runs: boolean, read: (now: number) => void, changes: readonly unknown[]): void {
  const { env } = usePlayer()
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has changed matters, not what is used
  useEffect(() => {
    let stopTimer = () => {}
    const tick = () => {
      stopTimer()
      if (!env.visible()) return
      read(env.wallClock())
      if (runs) stopTimer = env.timer(1000, tick)
    }
    const stopVisible = env.onVisible(tick)
    tick()
    return () => {
      stopTimer()
      stopVisible()
    }
  }, [env, runs, ...changes])
}
