/*
 * Checks which seconds a window covers, which data its levels come from and how they become a
 * path, by calling both functions directly without a page.
 */
import { describe, expect, it } from 'vitest'
import { readWaveformWindow, waveformWindowPath } from './time-window'

/**
 * Packs each byte as one bin, in the form the validator accepts.
 */
const detailOf = (bytes: Uint8Array) => ({
  v: 1,
  bins: bytes.length,
  peak: btoa(String.fromCharCode(...bytes)),
})

describe('a stretch of a waveform', () => {
  it('slides inwards at the end of the file, and the focus keeps its time', () => {
    expect(readWaveformWindow({ duration: 10, seconds: 9.5, overview: [1] })).toMatchObject({
      startSeconds: 8,
      endSeconds: 10,
      focusRatio: 0.75,
    })
  })

  it('makes up no points that the data does not hold', () => {
    // One value lasts 60 / 512 = 0.117 s, so two seconds touch 18 of them, far below the default
    // 320 points.
    const coarse = readWaveformWindow({ duration: 60, seconds: 30, overview: new Array(512).fill(0.5) })
    expect([coarse.quality, coarse.levels.length]).toEqual(['coarse', 18])
    expect(readWaveformWindow({ duration: 60, seconds: 30 })).toMatchObject({ quality: 'empty', levels: [] })
  })

  it('finds the first beat in fine data, and reads the overview where the detail is unknown', () => {
    const bytes = new Uint8Array(8192)
    bytes[4100] = 255
    const detail = detailOf(bytes)
    const request = { duration: 100, seconds: 50, overview: [0.25], resolution: 40 }
    const fine = readWaveformWindow({ ...request, detail })
    expect(fine.quality).toBe('fine')
    const beat = fine.levels.indexOf(1)
    // Forty points share two seconds, so the middle of the found point may miss the beat by less
    // than 0.05 s.
    const at = fine.startSeconds + ((beat + 0.5) / fine.levels.length) * 2
    expect(Math.abs(at - (4100.5 / 8192) * 100)).toBeLessThan(2 / 40)
    // The copy is a new object, so levels cached for the first detail can't answer for it.
    expect(readWaveformWindow({ ...request, detail: { ...detail, v: 2 } }).levels).toEqual([0.25])
  })

  it('is drawn in steps', () => {
    expect(waveformWindowPath([0, 1], 100, 40)).toBe(
      'M0 20.00L0.000 20.00L50.000 20.00L50.000 2.50L100.000 2.50L100.000 37.50L50.000 37.50L50.000 20.00L0.000 20.00Z',
    )
  })
})
