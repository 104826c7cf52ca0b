import { lazy } from 'react'
import type { Feature } from '../../features'
import { useSoundRules } from '../../player/use-player'

export const loudnessFeature: Feature = {
  id: 'loudness',
  label: '响度统一',
  title: '响度统一',
  detail: '全库测量 · 保留动态',
  useOn: () => useSoundRules().loudnessEnabled,
  panel: lazy(async () => ({ default: (await import('./loudness-page')).LoudnessPage })),
}
