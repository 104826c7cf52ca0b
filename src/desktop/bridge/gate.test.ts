/*
 * Checks the one entry through which calls from a page reach the desktop's handlers, with a fake
 * host standing in for the platform. Each test starts with a new window, context and restart gate,
 * and a single mock serves five operations, so a mock that was not called proves that nothing got
 * through. The tests ask or tell by channel name and change fields of the shared context in
 * between. That works because the gate looks at the context again on each call.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { DesktopContext } from '../context'
import { createFakeHost, type FakeHost, type FakeWindow } from '../host/fake'
import { ProjectRestartGate } from '../project-storage/restart-gate'
import { registerOperations } from './gate'

const ORIGIN = 'http://127.0.0.1:4000'

let fake: FakeHost
let window: FakeWindow
let context: Pick<DesktopContext, 'host' | 'mainWindow' | 'server' | 'closing' | 'restartGate'>
/**
 * Outlives the single test, so the calls counted in one must be cleared before the next.
 */
const served = vi.fn(() => 'done')

beforeEach(() => {
  served.mockClear()
  fake = createFakeHost()
  window = fake.open({ title: '', width: 1, height: 1, minWidth: 1, minHeight: 1, background: '' })
  window.address = `${ORIGIN}/`
  const server = { origin: ORIGIN } as never
  const restartGate = new ProjectRestartGate()
  context = { host: fake.host, mainWindow: window, server, closing: false, restartGate }
  const handler = served as never
  registerOperations(context, [
    {
      'ombrixDesktop.saveState': handler,
      'ombrixDesktop.exportShow': handler,
      'ombrixDesktop.inspectAudioAsset': handler,
      'ombrixRecording.start': handler,
      'ombrixProMtc.transport': handler,
    },
  ])
})

/**
 * Starts from an asker that would be let in and overrides one property, so each row of the table
 * below fails for a single reason.
 */
const asker = (change: object) => ({ page: window.page, topFrame: true, address: window.address, ...change })

test.each([
  ['another page', { page: 1 }, '拒绝未知窗口请求'],
  ['a frame inside the page', { topFrame: false }, '拒绝未知窗口请求'],
  ['a frame without an address', { address: '' }, '拒绝无效来源请求'],
  ['another port', { address: 'http://127.0.0.1:4001/' }, '拒绝非本地页面请求'],
  ['a blank page', { address: 'about:blank' }, '拒绝非本地页面请求'],
])('%s is served nothing', async (_, change, message) => {
  await expect(fake.ask(asker(change), 'state:save', {})).rejects.toThrow(message)
  // A message has no answer to reject, so the refusal shows as a throw out of the listener itself.
  expect(() => fake.tell(asker(change), 'pro-mtc:transport', 's', {})).toThrow(message)
  expect(served).not.toHaveBeenCalled()
})

test('the main page is served, with its window, until that window is gone', async () => {
  expect(await fake.ask(window, 'state:save', { a: 1 })).toBe('done')
  expect(served).toHaveBeenCalledWith(window, { a: 1 })
  // Only the context changes here; the asker is still the same window at the same address.
  context.mainWindow = null
  await expect(fake.ask(window, 'state:save')).rejects.toThrow('拒绝未知窗口请求')
})

test('what nobody serves says so', async () => {
  await expect(fake.ask(window, 'state:load')).rejects.toThrow('播放器没有这项功能')
})

test.each([
  ['state:save', 'done', 'done'],
  ['recording:start', '正在关闭窗口', '正在关闭窗口'],
  ['show:export', '正在关闭窗口', '正在准备迁移'],
  ['audio:inspect-asset', '正在关闭窗口', 'preparation_deferred'],
])('while the window closes, or moves its data, %s gets its own answer', async (channel, closing, move) => {
  // Brings both kinds of outcome into one text: a deferral arrives as a resolved object, a refusal
  // as an error. A served call gives "done" inside quotes, hence toContain below.
  const answer = () =>
    fake.ask(window, channel).then(
      (value) => JSON.stringify(value),
      (error) => error.message,
    )
  context.closing = true
  expect(await answer()).toContain(closing)
  // The window is still closing at this point, so the second answer shows which rule wins when
  // both hold. A recording is still refused because of the close, while an export now gets the
  // answer of the move.
  context.restartGate.begin()
  expect(await answer()).toContain(move)
})

test('two subjects that serve the same operation end the start', () => {
  // The names are compared before any channel is connected, so it does no harm that this context
  // was registered once already.
  const groups = [{ 'ombrixDesktop.closeWindow': vi.fn() }, { 'ombrixDesktop.closeWindow': vi.fn() }]
  expect(() => registerOperations(context, groups)).toThrow('ombrixDesktop.closeWindow')
})
