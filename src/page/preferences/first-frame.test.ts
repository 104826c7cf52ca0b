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

test('theme, language and system come from the desktop side, else from the page’s own copy', () => {
  localStorage.setItem(UI_PREFERENCES_KEY, '{"theme":"rock"}')
  expect(start()).toMatchObject({ theme: 'graphite', lang: 'zh-CN' })
  const desktop = { platform: 'linux', initialUiPreferences: { theme: 'dark', locale: 'en' } }
  expect(start({ desktop })).toEqual({ platform: 'linux', theme: 'dark', lang: 'en' })
})

test('an ordinary browser tells its system itself', () => {
  expect(start({ userAgent: 'Mozilla/5.0 (Macintosh)' })).toEqual({
    platform: 'darwin',
    theme: 'light',
    lang: 'zh-CN',
  })
})

test('only Windows fetches the typefaces early, each of them once', () => {
  const early = () => [...document.head.querySelectorAll('link')].map((link) => link.getAttribute('href'))
  document.head.innerHTML = '<link rel="preload" href="/fonts/NotoSansSC-Variable.woff2">'
  start({ platform: 'MacIntel' })
  expect(early()).toHaveLength(1)
  start({ platform: 'Win32' })
  expect(early()).toEqual(['/fonts/NotoSansSC-Variable.woff2', '/fonts/Inter-Variable.woff2'])
})
