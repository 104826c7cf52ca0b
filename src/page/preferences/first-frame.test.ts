// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { prepareFirstFrame } from './first-frame'
import { UI_PREFERENCES_KEY } from './stored'

beforeEach(() => localStorage.clear())

function start(options: { platform?: string; userAgent?: string; desktop?: object } = {}) {
  const { platform = '', userAgent = '', desktop } = options
  const storage = () => localStorage
  prepareFirstFrame({ document, navigator: { platform, userAgent }, storage, desktop })
  const { dataset, lang } = document.documentElement
  return { ...dataset, lang }
}

test('theme, language and system come from the operator’s record and the desktop side', () => {
  const desktop = { platform: 'linux', initialUiPreferences: { theme: 'dark', locale: 'en' } }
  expect(start({ desktop })).toEqual({ platform: 'linux', theme: 'dark', lang: 'en' })
  localStorage.setItem(UI_PREFERENCES_KEY, '{"theme":"rock"}')
  expect(start({ desktop })).toEqual({ platform: 'linux', theme: 'graphite', lang: 'zh-CN' })
})

test('an ordinary browser tells its system itself', () => {
  expect(start({ userAgent: 'Mozilla/5.0 (Macintosh)' })).toEqual({
    platform: 'darwin',
    theme: 'light',
    lang: 'zh-CN',
  })
})
