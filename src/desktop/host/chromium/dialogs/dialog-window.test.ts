import { expect, test, vi } from 'vitest'
import type { HostWindow } from '../../host'
import type { Browser } from '../browser/browser'
import type { Scripts } from '../scripts'
import { DialogWindows } from './dialog-window'

test('a page that hangs keeps no question from being asked, nor from going away', async () => {
  const never = () => new Promise<never>(() => {})
  const session = { on() {}, call: never }
  const browser = { on() {}, open: vi.fn(async () => ({ id: 'box', session })), closePage: vi.fn() }
  const parent = { on: () => () => {}, session: async () => session, holdPointer: never }
  const dialogs = new DialogWindows(browser as unknown as Browser, { dialog: () => '' } as unknown as Scripts)
  const leaving = new AbortController()
  const answer = dialogs.show({
    ...{ parent: parent as unknown as HostWindow, signal: leaving.signal },
    ...{ title: '', width: 1, height: 1, background: '#000000', html: '', buttons: [] },
  })
  await vi.waitFor(() => expect(browser.open).toHaveBeenCalled())
  leaving.abort()
  expect(await answer).toBe(null)
  expect(browser.closePage).toHaveBeenCalledWith('box')
})
