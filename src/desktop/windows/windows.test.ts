/*
 * Exercises the window modules together on a fake host, without real windows or waiting. Every
 * test starts with a new host, main window and context, installs the module it needs, then emits
 * window events and moves the fake clock. What the modules did is read from the fake window, the
 * host's recorded calls and the `emit` mock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { normalizeUiPreferences } from '#shared/preferences/ui-preferences'
import type { DesktopContext } from '../context'
import { preventable } from '../host/events'
import { createFakeHost, type FakeHost, type FakeWindow } from '../host/fake'
import { installAuxiliaryWindows } from './auxiliary-windows'
import { installLoadFailurePage } from './load-failure'
import { mayHold } from './permissions'
import { installWindowVisibility } from './visibility'
import { installHighResolutionAdaptation } from './zoom'

const ORIGIN = 'http://127.0.0.1:4000'
/**
 * Contains letters on purpose: its upper-case form is a different string, which the table below
 * expects to be refused.
 */
const ID = '0123abcd-0123-0123-0123-0123456789ab'

let fake: FakeHost
let window: FakeWindow
let context: DesktopContext

beforeEach(() => {
  // Comes before any module is installed, so that their timeouts land on the fake clock.
  vi.useFakeTimers()
  fake = createFakeHost()
  window = fake.open({ title: '', width: 1440, height: 900, minWidth: 1, minHeight: 1, background: '' })
  window.address = `${ORIGIN}/`
  // Holds only what these modules touch; `as never` lets the partial object pass as a full
  // context.
  context = {
    host: fake.host,
    mainWindow: window,
    server: { origin: ORIGIN },
    auxiliaryWindows: new Map(),
    preferences: { getUiPreferences: () => normalizeUiPreferences() },
    log: () => {},
    emit: vi.fn(),
  } as never
})
afterEach(() => vi.useRealTimers())

/**
 * Acts as the page opening a window; null means that no window came of it.
 */
const link = (address: string, frameName = '') => window.openFromPage(fake, { address, frameName })

// The last row has a valid name but the program's own address, and is refused all the same.
test.each([
  ['about:blank', `ombrix-pro-monitor-${ID}`, true],
  ['about:blank', `ombrix-pro-timecode-${ID}`, true],
  ['about:blank', `ombrix-pro-monitor-${ID.toUpperCase()}`, false],
  ['about:blank', `ombrix-pro-settings-${ID}`, false],
  ['about:blank', `ombrix-pro-constructor-${ID}`, false],
  ['about:blank', '', false],
  [ORIGIN, `ombrix-pro-monitor-${ID}`, false],
])('the page may open %s as "%s": %s', (address, frameName, allowed) => {
  installAuxiliaryWindows(context, window)
  expect(link(address, frameName) !== null).toBe(allowed)
  expect(context.auxiliaryWindows.size).toBe(allowed ? 1 : 0)
})

test('a public link leaves for the system’s browser, a local one goes nowhere', () => {
  installAuxiliaryWindows(context, window)
  // Only the first is handed over: the others are a private network address, a file and the
  // program's own server.
  for (const address of ['https://example.com/a', 'https://192.168.0.1/', 'file:///etc/passwd', ORIGIN]) {
    expect(link(address)).toBeNull()
  }
  expect(fake.calls.filter(([name]) => name === 'openExternal')).toEqual([
    ['openExternal', 'https://example.com/a'],
  ])
})

test('an auxiliary window tells its state, can’t be led elsewhere, and is forgotten when it closes', () => {
  installAuxiliaryWindows(context, window)
  const id = `ombrix-pro-monitor-${ID}`
  const monitor = link('about:blank', id)!
  monitor.show()
  monitor.setFullScreen(true)
  expect(context.emit).toHaveBeenLastCalledWith('ombrixProWindows.onState', {
    id,
    fullscreen: true,
    visible: true,
  })
  // Even the program's own origin is refused here, unlike in the main window.
  const navigation = preventable({ address: ORIGIN, topFrame: true })
  monitor.events.emit('navigate', navigation)
  expect(navigation.prevented).toBe(true)
  // Closing the main window takes the auxiliary one along and empties the map.
  window.destroy()
  expect(monitor.destroyed).toBe(true)
  expect(context.auxiliaryWindows.size).toBe(0)
})

test.each([
  [{ permission: 'midi' }, true],
  [{ permission: 'media' }, true],
  [{ permission: 'media', video: true }, false],
  [{ permission: 'geolocation' }, false],
  [{ permission: 'media', page: 7 }, false],
  [{ permission: 'media', address: 'https://example.com' }, false],
])('the permission %j is granted: %s', (request, granted) => {
  // The row is spread last, so page 7 replaces the main page's id. Rows without an address are
  // judged by the main window's address.
  expect(mayHold(context, { page: window.page, ...request })).toBe(granted)
})

test('the zoom follows the window once it has come to rest', () => {
  installHighResolutionAdaptation(window, () => {})
  // Each resize restarts the 80 ms wait and the clock moves only 79 ms, so none of the 145 steps
  // is applied.
  for (let width = 1440; width <= 2880; width += 10) {
    window.contentSize = { width, height: 1620 }
    window.events.emit('resize')
    vi.advanceTimersByTime(79)
  }
  expect(window.zoom).toBe(1)
  vi.advanceTimersByTime(1)
  // 2880 / 1920 and 1620 / 1080 both give 1.5.
  expect(window.zoom).toBe(1.5)
  // The smaller ratio is 1622 / 1080, about 1.502; that differs from 1.5 by less than 0.005, so
  // the zoom stays.
  window.contentSize = { width: 2884, height: 1622 }
  window.events.emit('resize')
  vi.advanceTimersByTime(80)
  expect(window.zoom).toBe(1.5)
})

test('the page learns whether it is seen, also when the system reports late', () => {
  const seen: boolean[] = []
  // Shown before the module is installed, so this leaves no entry in the list.
  window.show()
  installWindowVisibility(window, fake.host.power, (visible) => seen.push(visible))
  window.minimise()
  expect(seen).toEqual([false])
  // Reports at once, still minimised and thus false, and plans further reports after 75, 250 and
  // 750 ms; the first of these sees the restored state.
  window.events.emit('focus')
  window.minimised = false
  vi.advanceTimersByTime(75)
  expect(seen).toEqual([false, false, true])
  // The reports due at 250 and 750 ms must not reach a page that is gone.
  window.destroy()
  vi.advanceTimersByTime(1000)
  expect(seen).toHaveLength(3)
})

test('a page that fails or dies gives way to one that says why, which is not replaced itself', () => {
  installLoadFailurePage(context, window)
  const failure = { code: -6, description: 'ERR_FAILED', address: ORIGIN, topFrame: true }
  // These three leave the page alone: a cancelled load, a failure inside a frame and a process
  // that ended normally. Running all timers proves that no delayed replacement is waiting either.
  window.events.emit('loadFailed', { ...failure, code: -3 })
  window.events.emit('loadFailed', { ...failure, topFrame: false })
  window.events.emit('pageGone', { reason: 'clean-exit', exitCode: 0 })
  vi.runAllTimers()
  expect(window.address).toBe(`${ORIGIN}/`)
  window.events.emit('loadFailed', failure)
  expect(new URL(window.address).searchParams.get('detail')).toBe('ERR_FAILED（错误 -6）')
  // Blanked so that a renewed load would show; a failure of the failure page itself must not start
  // a loop.
  window.address = ''
  window.events.emit('loadFailed', { ...failure, address: `${ORIGIN}/__ombrix_error?detail=x` })
  expect(window.address).toBe('')
  window.events.emit('pageGone', { reason: 'crashed', exitCode: 5 })
  // After a crash the failure page follows only after a delay, so the timers have to run first.
  vi.runAllTimers()
  expect(window.address).toContain('/__ombrix_error')
})
