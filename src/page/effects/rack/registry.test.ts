import { expect, test } from 'vitest'
import { DEFAULT_OUTPUT_FX, normalizeOutputFx } from '#shared/audio/output-fx'
import { effectIsActive, resetOutputEffect, setEffectEnabled } from './registry'

const PROCESSORS = ['eq', 'tube', 'compressor'] as const
const heard = (fx: typeof DEFAULT_OUTPUT_FX) => PROCESSORS.filter((id) => effectIsActive(fx, id))

test('an effect that is switched on is heard; one that is switched off takes nobody with it', () => {
  expect(heard(DEFAULT_OUTPUT_FX)).toEqual([])
  const tube = setEffectEnabled(DEFAULT_OUTPUT_FX, 'tube', true)
  // The equaliser's own switch has been on all the time.
  expect(heard(tube)).toEqual(['eq', 'tube'])
  expect(heard(setEffectEnabled(tube, 'eq', false))).toEqual(['tube'])
  const silent = setEffectEnabled(DEFAULT_OUTPUT_FX, 'spectrum', false)
  expect(silent).toEqual({ ...DEFAULT_OUTPUT_FX, spectrum: { enabled: false } })
})

test('a reset gives one effect its first values, and switches nothing', () => {
  const fx = normalizeOutputFx({
    eq: { low: 3 },
    compressor: { enabled: true, threshold: -40, makeup: 6 },
    spectrum: { enabled: false },
  })
  const { compressor } = DEFAULT_OUTPUT_FX
  expect(resetOutputEffect(fx, 'compressor')).toEqual({ ...fx, compressor: { ...compressor, enabled: true } })
  expect(resetOutputEffect(fx, 'spectrum')).toEqual(fx)
})
