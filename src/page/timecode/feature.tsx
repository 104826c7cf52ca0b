import { lazy } from 'react'
import type { Feature } from '../features'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

export const timecodeFeature: Feature = {
  id: 'timecode',
  label: 'LTC / MTC',
  title: '时间码',
  detail: 'LTC / MTC 接收与输出',
  useOn: () => useObservable(usePlayer().timecode.busy),
  panel: lazy(async () => ({
    default: (await import('./settings/timecode-settings')).ProTimecodeSettings,
  })),
}
