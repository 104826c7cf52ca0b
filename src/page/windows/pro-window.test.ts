// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProWindowState } from '#shared/windows/bridge'
import { missesField } from '../keyboard/typing'
import { setUiPreferences } from '../preferences/store'
import { openProWindow } from './pro-window'

let child: Window & { closed: boolean }
let report: (state: ProWindowState) => void
let setTheme: ReturnType<typeof vi.fn<(id: string, theme: string) => Promise<boolean>>>

beforeEach(() => {
  document.documentElement.setAttribute('style', '--scale: 0.8')
  document.documentElement.dataset.caption = 'page'
  const frame = document.createElement('iframe')
  document.body.replaceChildren(frame)
  child = frame.contentWindow as typeof child
  Object.defineProperty(child, 'closed', { value: false, writable: true })
  child.close = () => {
    child.closed = true
    child.dispatchEvent(new Event('pagehide'))
  }
  child.focus = () => {}
  setTheme = vi.fn(async () => true)
  vi.stubGlobal('open', () => child)
  vi.stubGlobal('ombrixProWindows', {
    setTheme,
    getState: async () => null,
    onState: (hear: typeof report) => {
      report = hear
      return () => {}
    },
  })
  setUiPreferences({ theme: 'light', locale: 'zh' })
})
afterEach(() => vi.unstubAllGlobals())

const settled = () => new Promise((resolve) => setTimeout(resolve))
const look = () => child.document.documentElement

test('a window follows the main one in theme, language and styles, but never in its scale on stage', async () => {
  const [first] = [1, 2].map(() => document.head.appendChild(document.createElement('style')))
  const view = (await openProWindow('monitor', '演出监控 3 · Ombrixlive PRO', 1200, 780, () => {}))!
  expect([look().dataset.theme, child.document.title]).toEqual(['light', '多端看板 3 · Ombrixlive PRO'])

  const sheets = () => [...child.document.querySelectorAll('head > style')]
  const before = sheets()
  document.head.append(document.createElement('style'))
  setUiPreferences({ theme: 'dark', locale: 'en' })
  document.documentElement.style.setProperty('--scale', '1.5')
  await settled()
  const { theme } = look().dataset
  expect([theme, look().lang, child.document.title]).toEqual([
    'dark',
    'en',
    'Stage display 3 · Ombrixlive PRO',
  ])
  expect(look().style.getPropertyValue('--scale')).toBe('1')
  // A sheet that were loaded anew would leave the wall without styles for a moment.
  expect(sheets().map((sheet, at) => sheet === before[at])).toEqual([true, true, false])
  first!.remove()
  await settled()
  expect(sheets()).toHaveLength(2)

  view.setTheme('light')
  setUiPreferences({ theme: 'graphite' })
  await settled()
  expect(look().dataset.theme).toBe('light')
})

test.each([
  ['均衡器 · Ombrixlive PRO', 'Equalizer · Ombrixlive PRO'],
  ['均衡器 · Ombrixlive PRO 2', '均衡器 · Ombrixlive PRO 2'],
  ['时间码 · 节目单', '时间码 · 节目单'],
])('"%s" is titled "%s" in English', async (title, shown) => {
  setUiPreferences({ locale: 'en' })
  await openProWindow('fx', title, 600, 400, () => {})
  expect(child.document.title).toBe(shown)
})

test('the opener hears when its window goes by itself, and not when it closes the window', async () => {
  const closed = vi.fn()
  ;(await openProWindow('program', '', 900, 730, closed))!.dispose()
  expect([child.closed, closed.mock.calls.length]).toEqual([true, 0])
  child.closed = false
  await openProWindow('program', '', 900, 730, closed)
  child.close()
  child.close()
  expect(closed).toHaveBeenCalledTimes(1)
})

test('closing the main window closes the further one', async () => {
  await openProWindow('program', '', 900, 730, () => {})
  window.dispatchEvent(new Event('pagehide'))
  expect(child.closed).toBe(true)
})

test('the system is told a theme again until it takes it, and reports of other windows change nothing', async () => {
  setTheme.mockResolvedValueOnce(false)
  const { id } = (await openProWindow('monitor', '', 1200, 780, () => {}))!
  await settled()
  report({ id: `${id}x`, fullscreen: true, visible: false })
  expect(look().dataset).toMatchObject({ proWindowVisible: 'true', proWindowFullscreen: 'false' })
  expect(setTheme).toHaveBeenCalledTimes(1)
  for (const fullscreen of [true, false]) report({ id, fullscreen, visible: false })
  expect(look().dataset).toMatchObject({ proWindowVisible: 'false', proWindowFullscreen: 'false' })
  expect(setTheme.mock.calls).toEqual([
    [id, 'light'],
    [id, 'light'],
  ])
})

test.each(['page', 'system'])(
  'the title bar is drawn once, where the caption is that of the %s',
  async (caption) => {
    document.documentElement.dataset.caption = caption
    await openProWindow('monitor', '', 1200, 780, () => {})
    expect(child.document.querySelectorAll('.monitor-window-titlebar')).toHaveLength(
      caption === 'page' ? 1 : 0,
    )
    expect(setTheme).toHaveBeenCalled()
  },
)

test('on macOS the main window first leaves full screen, or the further one would be its tab', async () => {
  const steps: string[] = []
  const screen = Object.assign(new EventTarget(), { matches: true })
  vi.stubGlobal('matchMedia', () => screen)
  vi.stubGlobal('ombrixDesktop', {
    platform: 'darwin',
    toggleFullScreen: async () => {
      steps.push('leaves')
      setTimeout(() => {
        steps.push('has left')
        screen.dispatchEvent(new Event('change'))
      })
    },
  })
  vi.stubGlobal('open', () => {
    steps.push('opens')
    return child
  })
  await openProWindow('monitor', '', 1200, 780, () => {})
  screen.matches = false
  await openProWindow('monitor', '', 1200, 780, () => {})
  expect(steps).toEqual(['leaves', 'has left', 'opens', 'opens'])
})

test.each([
  ['by itself', true],
  ['by the operator', false],
])('typing in a window that is closed %s', async (_, isMissed) => {
  const view = (await openProWindow('program', '节目单', 900, 700, () => {}))!
  view.root.innerHTML = '<input>'
  view.root.firstElementChild!.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }))
  if (isMissed) view.dispose()
  else child.close()
  document.body.replaceChildren()
  expect(missesField(new KeyboardEvent('keydown', { key: ' ' }))).toBe(isMissed)
})

test('whoever comes back with the mouse from another screen has the keys here, unless he was writing there', async () => {
  const focusWindow = vi.fn(async () => true)
  vi.stubGlobal('ombrixDesktop', { focusWindow })
  await openProWindow('monitor', '', 1200, 780, () => {})
  const page = child.document
  page.hasFocus = () => true
  const comeBack = () => document.documentElement.dispatchEvent(new Event('mouseenter'))
  comeBack()
  expect(focusWindow).not.toHaveBeenCalled()

  Object.defineProperty(child, 'screen', { value: { availLeft: 1600, availTop: 0 } })
  const field = page.body.appendChild(page.createElement('textarea'))
  field.focus()
  comeBack()
  expect(focusWindow).not.toHaveBeenCalled()
  field.blur()
  comeBack()
  expect(focusWindow).toHaveBeenCalledOnce()
})
