import type { Feature } from '../features'
import { usePlayer } from '../player/use-player'
import { useObservable } from '../use-observable'

export const boardFeature: Feature = {
  id: 'board',
  label: '多端看板',
  title: '多端看板',
  detail: '曲目、波形与时间',
  useOn: () => useObservable(usePlayer().stage.boards.list).length > 0,
  open: ({ stage }) => stage.boards.openMonitor(),
}
