// @vitest-environment jsdom
import { act, type ComponentProps } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ProMonitorOutputSettings } from './panel'

/**
 * Four entries, of which two can be chosen: the second "phones" and the one without an id must not
 * appear.
 */
const devices = [
  { deviceId: 'default', label: 'Speakers' },
  { deviceId: 'phones', label: 'Phones' },
  { deviceId: 'phones', label: 'again' },
  { deviceId: '', label: 'nameless' },
]

beforeEach(() => vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true))
// The queries search the whole document, so a panel left over from one test would be found by the
// next.
afterEach(() => {
  document.body.replaceChildren()
  vi.unstubAllGlobals()
})

/**
 * Renders the panel with a device that is present and the monitor off; the patch comes last and
 * overrides these defaults.
 */
async function panel(patch: Partial<ComponentProps<typeof ProMonitorOutputSettings>>) {
  const onMonitorEnabledChange = vi.fn()
  const onMonitorDeviceChange = vi.fn()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  // Waits until React has rendered, so the elements exist when they are looked up.
  await act(async () =>
    root.render(
      <ProMonitorOutputSettings
        outputDevices={devices}
        mainOutputDeviceId="default"
        monitorEnabled={false}
        monitorDeviceId="phones"
        monitorError=""
        onMonitorEnabledChange={onMonitorEnabledChange}
        onMonitorDeviceChange={onMonitorDeviceChange}
        {...patch}
      />,
    ),
  )
  const button = document.querySelector<HTMLButtonElement>('[role=switch]')!
  const list = document.querySelector('select')!
  return { button, list, onMonitorEnabledChange, onMonitorDeviceChange }
}

it('offers every output once, the programme’s own with a remark', async () => {
  const { button, list, onMonitorEnabledChange, onMonitorDeviceChange } = await panel({})
  const names = [...list.options].map((option) => option.text)
  expect(names).toEqual(['未选择监听输出', 'Speakers （当前主输出）', 'Phones'])
  await act(async () => button.click())
  list.value = 'default'
  // Setting the value by script fires no event. This one must bubble, because React listens at the
  // root.
  await act(async () => list.dispatchEvent(new Event('change', { bubbles: true })))
  // The panel starts switched off, so a click asks for true.
  expect(onMonitorEnabledChange).toHaveBeenCalledWith(true)
  expect(onMonitorDeviceChange).toHaveBeenCalledWith('default')
})

// Each row gives a name, the changed props, and whether the switch and the list can be used.
it.each([
  [
    'an unplugged device: it can be switched off',
    { monitorDeviceId: 'gone', monitorEnabled: true },
    true,
    true,
  ],
  ['an unplugged device: it can not be switched on', { monitorDeviceId: 'gone' }, false, true],
  ['no device at all', { outputDevices: [], monitorDeviceId: '' }, false, false],
  ['a reason to wait', { disabledReason: '正在读取监听设置', monitorEnabled: true }, false, false],
])('%s', async (_, patch, switchable, choosable) => {
  const { button, list } = await panel(patch)
  expect([!button.disabled, !list.disabled]).toEqual([switchable, choosable])
  // In every row something stands in the way, so a hint must be shown, even where both controls
  // can be used.
  expect(document.querySelector('[role=status]')).not.toBeNull()
})
