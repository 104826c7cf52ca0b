// @vitest-environment jsdom
import { act } from 'react'
import { afterEach, expect, test } from 'vitest'
import type { SyncDevice, SyncStatus } from '#shared/sync/records'
import { createTestDesktop } from '../../testing/desktop'
import { createPage } from '../../testing/draw'
import { go, testLibrary, testShow } from '../../testing/player'
import { SYNC_OFF } from '../status'
import { contentBytes } from './running'
import { ProSyncSettings } from './sync-settings'

const device = (name: string, role: SyncDevice['role']): SyncDevice => ({
  ...{ id: name, name, role, projectName: '', lastSeen: 0 },
  addresses: ['10.0.0.2:18949'],
  host: '10.0.0.2:18949',
})
const near: SyncStatus = {
  ...SYNC_OFF,
  discovery: {
    ...SYNC_OFF.discovery,
    enabled: true,
    deviceName: 'desk',
    devices: [device('Stage', 'off'), device('Main', 'host')],
  },
}

let end = () => Promise.resolve()
afterEach(() => end())

async function open(status = near) {
  const started: unknown[] = []
  const desktop = createTestDesktop(testLibrary([testShow([{ name: 'a', mediaId: 'a'.repeat(64) }])]), {
    'ombrixProSync.status': () => status,
    'ombrixProSync.start': (request) => {
      started.push(request)
      return { ...near, role: 'follower', error: '配对失败' }
    },
  })
  const player = await go({ desktop: desktop.bridge })
  const page = createPage(player)
  end = async () => {
    await page.end()
    player.scope.dispose()
  }
  await page.draw(<ProSyncSettings />)
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(name))!
  const press = (name: string) => act(async () => button(name).click())
  const field = () => document.querySelector<HTMLInputElement>('.sync-code')!
  const type = (text: string) =>
    act(async () => {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field(), text)
      field().dispatchEvent(new Event('input', { bubbles: true }))
    })
  return { player, desktop, started, button, press, field, type }
}

test('a host that is picked is joined with its code, which no news from the network wipes away', async () => {
  const { desktop, started, button, press, field, type } = await open()
  expect(button('Stage').disabled).toBe(true)
  await press('Main')
  expect(button('启用跟随').disabled).toBe(true)
  await type('12a34b5')
  expect(field().value).toBe('12345')
  await act(async () => desktop.emit('ombrixProSync.onStatus', { ...near, latencyMs: 3 }))
  expect(field().value).toBe('12345')
  await type('123456')
  await press('启用跟随')
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)))
  const request = { role: 'follower', host: '10.0.0.2:18949', deviceId: 'Main' }
  expect(started).toMatchObject([{ ...request, code: '123456' }])
  // The code was wrong.
  await type('654321')
  await press('启用跟随')
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)))
  expect(started[1]).toMatchObject({ ...request, code: '654321' })
  const alerts = () => [...document.querySelectorAll('[role="alert"]')].map(({ textContent }) => textContent)
  expect(alerts()).toEqual(['配对失败'])
  await press('退出跟随')
  expect(alerts()).toEqual([])
})

test('whoever can’t be seen, or sees nobody, is offered the search for computers where he looks', async () => {
  const off = { ...SYNC_OFF.discovery, enabled: false }
  const { desktop, button, press } = await open({ ...SYNC_OFF, discovery: off })
  const asked: unknown[] = []
  desktop.answer({
    'ombrixProSync.configure': (options) => {
      asked.push(options)
      return near
    },
    'ombrixProSync.start': () => ({ ...SYNC_OFF, role: 'host', code: '123456' }),
  })
  expect(button('开启局域网发现')).toBeUndefined()
  await press('跟随主机')
  expect(button('开启局域网发现')).toBeDefined()
  await press('作为主机')
  await press('开启同步主机')
  await act(() => new Promise((resolve) => setTimeout(resolve, 20)))
  await press('开启局域网发现')
  expect(asked).toMatchObject([{ enabled: true }])
  expect(button('开启局域网发现')).toBeUndefined()
})

test.each([
  [0, '0 MB'],
  [1, '1 MB'],
  [1024 ** 3 * 1.5, '1.5 GB'],
])('%d bytes read %s', (bytes, text) => expect(contentBytes(bytes)).toBe(text))
