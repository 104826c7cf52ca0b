import type { Feature } from '../features'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

export const recordingFeature: Feature = {
  id: 'recording',
  label: '录音卡',
  title: '录音卡',
  detail: '录制系统声音',
  useOn: () => useObservable(usePlayer().recording.view) !== 'closed',
  open: ({ recording }) => recording.open(),
}
