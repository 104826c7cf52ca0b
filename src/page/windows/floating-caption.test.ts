import { expect, test } from 'vitest'
import { avoidMacWindowButtons } from './floating-caption'

const page = { platform: 'darwin', innerWidth: 1440, innerHeight: 900, outerWidth: 1440 }

test.each([
  ['down, the shorter way', [10, 10, 300, 200], { x: 10, y: 42 }],
  ['to the right, the shorter way', [70, 10, 300, 200], { x: 84, y: 10 }],
  ['to the right where it would not fit below', [10, 10, 300, 860], { x: 84, y: 10 }],
  ['nowhere when it ends left of the buttons', [-290, 10, 300, 200], { x: -290, y: 10 }],
  ['nowhere when it lies beside them', [84, 10, 300, 200], { x: 84, y: 10 }],
] as const)('a panel over the window buttons moves %s', (_, [x, y, width, height], place) => {
  expect(avoidMacWindowButtons(x, y, width, height, page)).toEqual(place)
})

test('the corner follows the zoom of the page, and exists only where macOS lays buttons over it', () => {
  const zoomed = { ...page, innerWidth: 720, innerHeight: 450 }
  expect(avoidMacWindowButtons(10, 10, 100, 100, zoomed)).toEqual({ x: 10, y: 21 })
  expect(avoidMacWindowButtons(10, 10, 300, 200, { ...page, platform: 'win32' })).toEqual({ x: 10, y: 10 })
  expect(avoidMacWindowButtons(10, 10, 300, 200, { ...page, caption: 'system' })).toEqual({ x: 10, y: 10 })
})
