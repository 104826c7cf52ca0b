/*
 * Checks the outline drawn from levels and the cache that keeps such drawings. Expected paths
 * follow from a box 100 by 40 with its middle line at 20.
 */
import { describe, expect, it } from 'vitest'
import { areaPath, waveformPaths } from './outlines'
import { VisualCache } from './visual-cache'

describe('outline of a waveform', () => {
  it('runs along the top and back along the bottom, and silence keeps a sliver', () => {
    expect(areaPath([0, 1])).toEqual({
      peak: 'M0 19.75L25.00 19.75L75.00 2.50L100 2.50L100 37.50L75.00 37.50L25.00 20.25L0 20.25Z',
      top: 2.5,
      bottom: 37.5,
    })
    // 0.5 ** 0.7 is about 0.616, times 17.5 gives 10.77 on either side of 20.
    expect(areaPath([0.5])).toMatchObject({ top: 9.23, bottom: 30.77 })
  })

  it('shows a short click of a long file, and nothing of a damaged one', () => {
    const bytes = new Uint8Array(2048)
    bytes[777] = 255
    const peak = btoa(String.fromCharCode(...bytes))
    const drawn = waveformPaths({ v: 1, bins: 2048, peak }, 4)
    expect(drawn.top).toBe(2.5)
    // The 4 points asked for become 16; two ends are added, and the outline runs there and back.
    expect(drawn.peak.split('L')).toHaveLength(2 * (16 + 2))
    expect(waveformPaths({ v: 1, bins: 2047, peak }, 192).peak).toBe('')
    expect(waveformPaths({ v: 1, bins: 64, peak: '***' }, 192).peak).toBe('')
  })
})

describe('cache of drawings', () => {
  it('drops what was used longest ago, and never keeps more than its budget', () => {
    const cache = new VisualCache<string, number>(100, 2)
    cache.set('a', 1, 10)
    cache.set('b', 2, -5)
    // This read makes `b` the one used longest ago.
    cache.get('a')
    cache.set('c', 3, 10)
    expect([cache.get('a'), cache.get('b'), cache.get('c')]).toEqual([1, undefined, 3])
    // Larger than the whole budget: handed back but not kept, and the old `a` goes too.
    expect(cache.set('a', 9, 101)).toBe(9)
    expect([cache.get('a'), cache.size, cache.byteLength]).toEqual([undefined, 1, 10])
  })
})
