import { lazy } from 'react'
import type { Feature } from '../features'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'
import { ProScheduleCountdown } from './countdown'

export const scheduleFeature: Feature = {
  id: 'schedule',
  label: '定时播放',
  title: '定时播放',
  detail: '每日 / 每周 / 单次计划',
  useOn: () =>
    useObservable(
      usePlayer().schedule.plans,
      ({ value }) => value.enabled && value.rules.some((rule) => rule.enabled),
    ),
  beside: ProScheduleCountdown,
  panel: lazy(async () => ({ default: (await import('./settings/schedule-settings')).ProScheduleSettings })),
}
