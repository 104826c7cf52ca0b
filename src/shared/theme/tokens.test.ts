/*
 * Measures the contrast of the colours in the style sheet and compares the window's own colours
 * with them. For each theme the tokens are read from its block, the rows of `TEXT` and `SHAPES`
 * are taken apart into pairs of ink and ground, and each pair has to reach the least ratio of its
 * table. Tinted grounds are mixed before they are measured.
 */
import { readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { UI_THEMES } from '#shared/preferences/ui-theme'
import { windowAppearance } from '../../desktop/preferences/window-appearance'
import { EQ_BANDS } from '../../page/effects/rack/curves'

const css = readFileSync(new URL('tokens.css', import.meta.url), 'utf8')

/**
 * Takes the block from the theme's selector to the next closing brace. Only tokens with a plain
 * hex value are found, so a token named in the tables below has to be written as one.
 */
function colours(theme: string): Record<string, string> {
  const block = css.slice(css.indexOf(`[data-theme="${theme}"]`)).split('}')[0]!
  return Object.fromEntries(
    Array.from(block.matchAll(/--([\w-]+): (#\w+);/g), ([, name, hex]) => [name, hex]),
  )
}

/** Red, green, blue and opacity, each from 0 to 1. */
const channels = (hex: string) =>
  [1, 3, 5, 7].map((at) => (hex.length > at ? Number.parseInt(hex.slice(at, at + 2), 16) / 255 : 1))

/**
 * The tint's opacity decides the mix: white at 0.25 over black gives 0.25 in each channel. The
 * ground counts as opaque.
 */
function blend(tint: string, ground: string): number[] {
  const [top, under] = [channels(tint), channels(ground)]
  return top.slice(0, 3).map((value, at) => value * top[3]! + under[at]! * (1 - top[3]!))
}

function luminance(rgb: number[]): number {
  // Undoes the sRGB curve, because the weights below hold for amounts of light, not for stored
  // values.
  const linear = rgb.map((value) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4))
  return 0.2126 * linear[0]! + 0.7152 * linear[1]! + 0.0722 * linear[2]!
}

function contrast(a: number[], b: number[]): number {
  // The lighter one goes on top, so the order of the arguments doesn't matter: equal colours give
  // 1, black and white 1.05 / 0.05 = 21.
  const [light, dark] = [luminance(a), luminance(b)].sort((x, y) => y - x) as [number, number]
  return (light + 0.05) / (dark + 0.05)
}

/** "ink ink …: ground ground+tint …": every ink has to be readable on every ground. */
const TEXT = [
  'text text-2 accent-ink warn danger-ink: window page surface well window+fill surface+fill',
  'text text-2 accent-ink: selected',
  'text: window+fill-hover surface+fill-hover warn-surface danger-surface',
  'warn: warn-surface',
  'danger-ink: danger-surface',
  'on-title-bar: title-bar',
  'on-accent: accent',
  'on-action: action',
  'on-range: range',
  'on-link: link',
  'on-monitor: monitor',
  'on-playing playing-done: playing',
  'monitor-ink: monitor-surface monitor-surface+fill monitor-well',
  'on-monitor-playing monitor-playing-done: monitor-playing',
  'shaping: surface page',
]
/**
 * Rows as in `TEXT`, but held to 3 instead of 4.5.
 */
const SHAPES = [
  'edge focus accent-ink action monitor: window page surface',
  'focus: selected well monitor-surface',
  'wave range link: surface',
  'monitor-wave: monitor-surface monitor-well',
  'monitor: monitor-surface',
  'playing-wave: playing',
  'playing-done: playing-wave',
  'playing monitor-playing: window surface',
  'monitor-playing-wave: monitor-playing',
  'monitor-playing-done: monitor-playing-wave',
]

test('what is drawn of the sound reads on its dark ground, each band in its own colour', () => {
  // Takes the first match in the whole style sheet, not one for each theme.
  const scope = (name: string) => channels(new RegExp(`--${name}: (#\\w+);`).exec(css)![1]!).slice(0, 3)
  const inks = [
    ...['on-scope', 'scope-accent', 'scope-amber'].map(scope),
    ...EQ_BANDS.map(({ color }) => channels(color).slice(0, 3)),
  ]
  expect(Math.min(...inks.map((ink) => contrast(ink, scope('scope'))))).toBeGreaterThan(6)
})

describe.each(UI_THEMES)('$id', ({ id }) => {
  const token = colours(id)

  test.each([
    ['text', TEXT, 4.5],
    ['outlines and marks', SHAPES, 3],
  ])('%s stands out from every ground that it meets', (_, rows, least) => {
    const weak = rows.flatMap((row) => {
      const [inks, grounds] = row.split(': ').map((side) => side.split(' ')) as [string[], string[]]
      return grounds.flatMap((ground) => {
        const [base, tint] = ground.split('+') as [string, string?]
        // "window+fill" lays `fill` over `window`. Without a tint the ground is laid over itself,
        // which leaves an opaque colour as it is.
        const under = blend(tint ? token[tint]! : token[base]!, token[base]!)
        return inks
          .map((ink) => ({ ink, ground, ratio: contrast(channels(token[ink]!).slice(0, 3), under) }))
          .filter(({ ratio }) => ratio < least)
      })
    })
    expect(weak).toEqual([])
  })

  test('the system’s part of a window has the colours of the page, so that nothing flashes or stands out', () => {
    // `scheme` is no colour and has no token, so it is left out of the comparison.
    const { scheme: _, ...appearance } = windowAppearance(id)
    expect(appearance).toEqual({
      main: token.window,
      auxiliary: token.page,
      title: token['title-bar'],
      symbols: token['on-title-bar'],
    })
  })
})
