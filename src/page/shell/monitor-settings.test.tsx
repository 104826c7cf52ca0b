// @vitest-environment jsdom

import { act } from 'react'
import { expect, it } from 'vitest'
import { createTestDesktop } from '../testing/desktop'
import { createPage } from '../testing/draw'
import { go, testLibrary, testShow } from '../testing/player'
import { MonitorSettings } from './monitor-settings'

it('offers a device that is back, though nothing plays and the system tells nobody', async () => {
  const { bridge } = createTestDesktop(testLibrary([testShow([])]), {
    'ombrixProSettings.get': () => ({ enabled: true, deviceId: 'ears' }),
  })
  const player = await go({ desktop: bridge, devices: ['ears'] })
  const { devices } = player.audio
  const { draw, end } = createPage(player)
  await draw(<MonitorSettings />)
  const warning = () => document.querySelector('.warning')?.textContent
  const away = devices.splice(0)
  devices.push({ ...away[0]!, deviceId: 'hall', groupId: 'hall' })
  await act(() => player.advance(1.1))
  expect(warning()).toMatch('已选监听设备不可用')
  devices.push(...away)
  await act(() => player.advance(1.1))
  expect(warning()).toBeUndefined()
  await end()
})
