/*
 * Describes the effects to the page: its labels, a hook that is true while at least one effect is
 * active, and a panel whose code loads when first drawn.
 */
import { lazy } from 'react'
import type { Feature } from '../../features'
import { useOutputFx } from '../use-output-fx'
import { effectIsActive, OUTPUT_EFFECTS } from './registry'

export const fxFeature: Feature = {
  id: 'fx',
  label: '输出 FX',
  title: '输出 FX',
  detail: '独立效果器 · 输出处理',
  useOn() {
    const fx = useOutputFx()
    return OUTPUT_EFFECTS.some(({ id }) => effectIsActive(fx, id))
  },
  panel: lazy(async () => ({ default: (await import('./picker')).ProFxPicker })),
}
