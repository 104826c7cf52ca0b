import { describe, expect, it } from 'vitest'
import {
  applyTubePreset,
  DEFAULT_OUTPUT_FX,
  getEqBand,
  getTubePresetId,
  normalizeEqBand,
  normalizeOutputFx,
} from './output-fx'

describe('settings of the effects rack', () => {
  it.each([undefined, null, 5, 'text', [], {}])('become the defaults for %j', (value) => {
    expect(JSON.stringify(normalizeOutputFx(value))).toBe(JSON.stringify(DEFAULT_OUTPUT_FX))
  })

  it('are repaired value by value, and stay as they are from then on', () => {
    const repaired = normalizeOutputFx({
      compressor: { release: 0, attack: 0, ratio: 0.5 },
      enabled: 'true',
      spectrum: { enabled: 0 },
      eq: { enabled: null, low: 30, lowMid: '6', bands: { lowMid: { type: 'lowshelf', frequency: 5 } } },
    })
    expect(repaired).toMatchObject({
      enabled: false,
      spectrum: { enabled: true },
      eq: { enabled: true, low: 12, lowMid: 0, bands: { lowMid: { type: 'peaking', frequency: 20 } } },
      compressor: { release: 10, attack: 0, ratio: 1 },
    })
    expect(JSON.stringify(normalizeOutputFx(repaired))).toBe(JSON.stringify(repaired))
    expect(Object.keys(repaired)).toEqual(['enabled', 'spectrum', 'tube', 'eq', 'compressor'])
  })

  it('give cut filters their one resonance, and keep bands below half the sample rate', () => {
    expect(normalizeEqBand({ type: 'lowpass', q: 9 }, 'high').q).toBe(Math.SQRT1_2)
    expect(normalizeEqBand({}, 'high', 8000).frequency).toBe(3920)
    expect(normalizeEqBand({}, 'high', Number.NaN).frequency).toBe(10000)
    const fx = normalizeOutputFx({ eq: { bands: { high: { frequency: 20000 } } } })
    expect(getEqBand(fx, 'high', 22050).frequency).toBeCloseTo(10804.5)
  })

  it('know the preset by its sound, and change nothing but the sound with it', () => {
    const heavy = applyTubePreset({ enabled: true }, 'heavy')
    expect(heavy).toEqual({ enabled: true, drive: 12, warmth: 75, mix: 70, outputDb: 0 })
    expect(getTubePresetId({ ...heavy, enabled: false })).toBe('heavy')
    expect(getTubePresetId({ ...heavy, drive: 12.1 })).toBe('custom')
    expect(applyTubePreset(heavy, 'unknown')).toEqual(heavy)
  })
})
