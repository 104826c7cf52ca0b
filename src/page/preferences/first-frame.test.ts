// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import { prepareFirstFrame } from './first-frame'
import { UI_PREFERENCES_KEY } from './stored'

beforeEach(() => {
  localStorage.clear()
  document.head.replaceChildren()
})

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
  expect(document.head.children).toHaveLength(0)
})

test('on Windows the two interface fonts are loaded early, each once', () => {
  start({ platform: 'Win32' })
  document.head.firstElementChild!.remove()
  start({ platform: 'Win32' })
  const hints = Array.from(document.head.querySelectorAll('link'), (link) => link.getAttribute('href'))
  expect(hints.sort()).toEqual(['/fonts/Inter-Variable.woff2', '/fonts/NotoSansSC-Variable.woff2'])
})
