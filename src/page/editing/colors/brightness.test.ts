/*
 * Converts palette colours to hue, saturation and lightness and back, covering the clamped ends,
 * the hue kept through black, and refused input.
 */
import { expect, test } from 'vitest'
import { readPaletteBrightness, setPaletteBrightness } from './brightness'

test('a colour is made lighter and darker, and comes back from black with its hue', () => {
  const teal = readPaletteBrightness('#196860')
  expect(teal.hue).toBeCloseTo(173.924, 3)
  expect(teal.saturation).toBeCloseTo(0.6124, 4)
  expect(teal.lightness).toBeCloseTo(25.294, 3)
  const at = (percent: number) => setPaletteBrightness(teal, percent).color
  expect([30, 50, -5, 150].map(at)).toEqual(['#1E7B72', '#31CEBE', '#000000', '#FFFFFF'])

  const black = setPaletteBrightness(teal, 0)
  // Black alone reads as hue 0 and saturation 0. Given `black` as the previous record, the reading
  // returns that record with teal's hue, so lightness 25.294 leads back to the first colour.
  expect(setPaletteBrightness(readPaletteBrightness('#000000', black), teal.lightness).color).toBe('#196860')
  expect(readPaletteBrightness('#000000')).toMatchObject({ hue: 0, saturation: 0 })
})

test('every hue survives a reading and a writing at its own lightness', () => {
  for (const color of [
    '#FF00FF',
    '#BE7738',
    '#A39232',
    '#54834E',
    '#426EAF',
    '#805BA5',
    '#AD547F',
    '#777777',
  ]) {
    // '#AD547F' tests the wrap below zero: (84 - 127) / 89 of a sixth is about -29 degrees, which
    // is kept as 331.
    const read = readPaletteBrightness(color.toLowerCase())
    expect(setPaletteBrightness(read, read.lightness).color).toBe(color)
  }
})

test('what is no colour and no lightness is refused', () => {
  expect(() => readPaletteBrightness('#12345')).toThrow(TypeError)
  expect(() => setPaletteBrightness(readPaletteBrightness('#123456'), Number.NaN)).toThrow(TypeError)
})
