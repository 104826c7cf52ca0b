import { expect, test } from 'vitest'
import { DEFAULT_OUTPUT_FX, type EqBandType, normalizeOutputFx } from '#shared/audio/output-fx'
import { compressionCurveDb, eqBandResponseDb, eqResponseDb, levelLabel, previewEqResponseDb } from './curves'

test.each<[EqBandType, number, number, Record<number, number>]>([
  ['peaking', 1000, 6, { 1000: 6, 500: 2.83, 2000: 2.81 }],
  ['lowshelf', 120, 6, { 120: 3, 20: 5.99, 240: 0.38, 10000: 0 }],
  ['highshelf', 10000, -6, { 10000: -3, 20000: -5.99 }],
  ['highpass', 100, 12, { 100: -3.01, 50: -12.3, 25: -24.1 }],
  ['lowpass', 10000, 12, { 10000: -3.01, 20000: -27.49 }],
])('a %s at %d Hz with %d dB', (type, frequency, gain, expected) => {
  for (const [at, db] of Object.entries(expected)) {
    expect(eqBandResponseDb({ type, frequency }, gain, Number(at))).toBeCloseTo(db, 2)
  }
})

test('the bands add up, and count only while the equaliser is on', () => {
  const fx = normalizeOutputFx({ enabled: true, eq: { low: 6, high: -6 } })
  expect(eqResponseDb(fx, 20)).toBeCloseTo(5.99, 1)
  expect([eqResponseDb({ ...fx, enabled: false }, 20), previewEqResponseDb(DEFAULT_OUTPUT_FX, 20)]).toEqual([
    0, 0,
  ])
})

test('the compressor bends softly around its threshold', () => {
  const out = (settings: object) =>
    [-30, -24, -18, -12, 0].map((input) =>
      compressionCurveDb(input, { ...DEFAULT_OUTPUT_FX.compressor, ...settings }),
    )
  expect(out({})).toEqual([-30, -24, -19, -16, -12])
  expect(out({ knee: 0, ratio: 4 })).toEqual([-30, -24, -18, -16.5, -13.5])
  expect(out({ ratio: 1 })).toEqual([-30, -24, -18, -12, 0])
})

test('levels as the meters write them', () => {
  const labels = [undefined, Number.NaN, 0, 1e-5, 0.5, 1, 2].map(levelLabel)
  expect(labels).toEqual(['—', '—', '−∞', '−∞', '-6.0', '0.0', '6.0'])
})
