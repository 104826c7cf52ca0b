// @vitest-environment jsdom

import { act } from 'react'
import { expect, it } from 'vitest'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { ProMidiSettings } from './midi-settings'

it('speaks of the chosen device, whatever else is connected', async () => {
  const player = await go()
  const { midi, control } = player
  for (const name of ['pads', 'keys']) midi.plug(name)
  const { draw, end } = createPage(player)
  await draw(<ProMidiSettings />)
  const statusAfter = async (happen: () => unknown) => {
    await act(async () => void (await happen()))
    return document.querySelector('[role=status]')!.textContent
  }
  expect(await statusAfter(() => control.enable(true))).toBe('尚无 MIDI 输入')
  await statusAfter(() => control.change({ midiInputId: 'id of keys' }))
  expect(await statusAfter(() => midi.unplug('keys'))).toBe('已保存设备（未连接）')
  await end()
})
