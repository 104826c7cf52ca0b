/*
 * Describes loudness levelling as a feature of the page; its panel is a lazy import, loaded when
 * it is first drawn.
 */
import { lazy } from 'react'
import type { Feature } from '../../features'
import { useSoundRules } from '../../player/use-player'
import { LoudnessAtWork } from './at-work'

export const loudnessFeature: Feature = {
  id: 'loudness',
  label: '响度统一',
  title: '响度统一',
  detail: '全库测量 · 保留动态',
  useOn: () => useSoundRules().loudnessEnabled,
  beside: LoudnessAtWork,
  panel: lazy(async () => ({ default: (await import('./loudness-page')).LoudnessPage })),
}
