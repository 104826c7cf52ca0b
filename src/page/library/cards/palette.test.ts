import { expect, test } from 'vitest'
import { contrast, customPaper, luminance, musicCardPalette, musicTextEdge } from './palette'

const between = (a: string, b: string) => contrast(luminance(a), luminance(b))

test.each([
  ['the default', '#196860', '#FFFFFF'],
  ['just dark enough for light ink', '#A39232', '#FFFFFF'],
  ['light', '#E7CAA3', '#211D1A'],
  ['white', '#FFFFFF', '#211D1A'],
  ['black', '#000000', '#FFFFFF'],
])('on a fill that is %s, ink and waveform can be made out', (_, fill, ink) => {
  const paper = customPaper(fill)
  expect(paper.ink).toBe(ink)
  expect(between(paper.ink, fill)).toBeGreaterThanOrEqual(3)
  expect(between(paper.wave, fill)).toBeGreaterThanOrEqual(3)
  expect(between(paper.badge, paper.ink)).toBeGreaterThanOrEqual(3)
})

test('what is no colour counts as none, and a playing card only keeps the colour of its tag', () => {
  expect(musicCardPalette('idle', 'red', '#12', null)).toEqual(
    musicCardPalette('selection', undefined, null, null),
  )
  expect(musicCardPalette('played', '#FFFFFF', undefined, 'red')).toMatchObject({
    '--music-paper-fill': '#9b120d',
  })
  expect(musicCardPalette('playing', '#FFFFFF', '#BE5451', null)).toEqual({ '--music-paper-tag': '#BE5451' })
  expect([musicTextEdge('#FFFFFF'), musicTextEdge('#211D1A'), musicTextEdge('ink')]).toEqual([
    '#000000a6',
    '#ffffffbf',
    undefined,
  ])
})
