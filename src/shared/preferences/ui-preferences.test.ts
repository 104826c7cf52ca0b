/*
 * Feeds damaged or extreme stored values to the normaliser and checks what survives, then checks
 * how the side panels shrink in a narrow window. The first table stores one field at a time, so
 * that each rule is seen apart from the others.
 */
import { expect, test } from 'vitest'
import {
  DEFAULT_CARD_COLOR_PRESETS,
  fitPanelWidths,
  normalizeUiPreferences,
  type UiPreferences,
} from './ui-preferences'

const eight = (color: string) => Array(8).fill(color)

// Whole numbers are clamped, then rounded to their step: 85 / 10 = 8.5 rounds up to 90, 84.9 gives
// 80, and 255 is first cut to 250. A font scale of 1.6 falls back to 1 instead of the nearest
// limit.
test.each<[keyof UiPreferences, unknown, unknown]>([
  ['locale', 'EN', 'zh'],
  ['theme', 'rock', 'graphite'],
  ['theme', 'Dark', 'light'],
  ['stageAssistantWindowScale', 85, 90],
  ['stageAssistantWindowScale', 84.9, 80],
  ['stageAssistantWindowScale', 255, 250],
  ['stageAssistantWindowScale', '120', 100],
  ['musicNameFontScale', 1.6, 1],
  ['musicNameFontScale', 0.75, 0.75],
  ['durationGapSeconds', 12.34, 12.3],
  ['durationGapSeconds', -5, 0],
  ['duckingPercent', 33.5, 34],
  ['duckingPercent', Number.NaN, 25],
  ['escapeFadeOutSeconds', 0, 0.1],
  ['escapeFadeOutSeconds', '5', 3],
  ['playedStripColor', '#abcdef', '#ABCDEF'],
  ['playedStripColor', '#abc', '#9B120D'],
  ['cardColorPresets', eight('#abcdef'), eight('#ABCDEF')],
  ['cardColorPresets', [...eight('#abcdef').slice(1), 'red'], DEFAULT_CARD_COLOR_PRESETS],
  ['flexibleLayout', undefined, true],
  ['flexibleLayout', null, false],
  ['standbyStatusEnabled', 'no', true],
  ['duckingEnabled', 'yes', false],
  ['duckingShortcut', 'Mod+Alt+Shift+F12', 'Mod+Alt+Shift+F12'],
  ['duckingShortcut', 'Shift+Mod+KeyA', ''],
  ['duckingShortcut', 'Mod+', ''],
  ['sidebarWidth', 1000, 380],
])('%s: %j is kept as %j', (field, stored, kept) => {
  expect(normalizeUiPreferences({ [field]: stored })[field]).toEqual(kept)
})

test('one bad field costs that field only, and unknown ones are dropped', () => {
  const stored = { ...normalizeUiPreferences(), locale: 'en', preciseTime: true, duckingPercent: 'loud' }
  // The footer record is repaired entry by entry, so naming one leaves the others at their
  // defaults.
  const repaired = normalizeUiPreferences({ ...stored, footerShortcuts: { remote: false }, extra: 1 })
  const { footerShortcuts } = normalizeUiPreferences()
  expect(repaired).toEqual({
    ...stored,
    duckingPercent: 25,
    footerShortcuts: { ...footerShortcuts, remote: false },
  })
  expect(footerShortcuts).toMatchObject({ remote: true, lyrics: true, timecode: false, schedule: false })
})

// Panels give up width in proportion to what they can spare. At 900 px, 220 + 7 + 340 + 7 + 330 =
// 904 is 4 too many; with 20 and 90 to spare, the sidebar gives round(4 × 20 / 110) = 1 and the
// inspector 3. At 700 px both stop at their minimum.
test.each([
  [1280, {}, 220, 330],
  [900, {}, 219, 327],
  [1000, { sidebarWidth: 380, inspectorWidth: 480 }, 288, 358],
  [700, { sidebarWidth: 300, inspectorWidth: 400 }, 200, 240],
  [1000, { sidebarHidden: true, inspectorWidth: 480 }, 32, 480],
  [Number.NaN, {}, 220, 330],
])('in %s px the panels %j are drawn at %s and %s', (available, preferences, sidebar, inspector) => {
  expect(fitPanelWidths(available, preferences)).toEqual({ sidebar, inspector })
})
