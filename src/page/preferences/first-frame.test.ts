// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { prepareFirstFrame } from './first-frame'
import { UI_PREFERENCES_KEY } from './stored'

beforeEach(() => localStorage.clear())

function start(options: { platform?: string; userAgent?: string; desktop?: object } = {}) {
  const { platform = '', userAgent = '', desktop } = options
  const storage = () => localStorage
  prepareFirstFrame({ document, navigator: { platform, userAgent }, storage, desktop })
  return { ...document.documentElement.dataset }
}

test('theme and system come from the operator’s record and the desktop side', () => {
  const desktop = { platform: 'linux', initialUiPreferences: { theme: 'dark' } }
  expect(start({ desktop })).toEqual({ platform: 'linux', theme: 'dark' })
  localStorage.setItem(UI_PREFERENCES_KEY, '{"theme":"rock"}')
  expect(start({ desktop })).toEqual({ platform: 'linux', theme: 'graphite' })
})

test('an ordinary browser tells its system itself', () => {
  expect(start({ userAgent: 'Mozilla/5.0 (Macintosh)' })).toEqual({ platform: 'darwin', theme: 'light' })
})
