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

it('lets a pad stop the music, though the page was left while it waited for another one to learn', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  const { midi, control } = player
  midi.plug('pads')
  await control.enable(true)
  control.learn('stop')
  midi.send('pads', 0x90, 60, 100)
  midi.send('pads', 0x90, 60, 0)

  const { draw, end } = createPage(player)
  await draw(<ProMidiSettings />)
  const learn = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === '学习')!
  await act(async () => learn.click())
  expect(control.learning.get()).not.toBeNull()
  await end()

  await player.open('song')
  midi.send('pads', 0x90, 60, 100)
  await player.advance(0.1)
  expect(player.heard()).toEqual({})
})
