import { lazy } from 'react'
import type { Feature } from '../features'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

export const midiFeature: Feature = {
  id: 'midi',
  label: 'MIDI',
  title: 'MIDI 控制',
  detail: '设备连接与控制器学习',
  useOn: () => useObservable(usePlayer().control.enabled),
  panel: lazy(async () => ({ default: (await import('./settings/midi-settings')).ProMidiSettings })),
}
