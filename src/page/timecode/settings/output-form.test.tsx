// @vitest-environment jsdom

import { act } from 'react'
import { expect, it } from 'vitest'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { ProTimecodeOutputSettings } from './output-form'

it('says before all fields of LTC that the main output has to be chosen, until it is', async () => {
  const player = await go({ devices: ['hall', 'ltc'] })
  const { audio, control, outputs, ops } = player
  // As on Linux, where nobody tells which device it is.
  audio.devices[0] = { ...audio.devices[0]!, groupId: 'default' }
  await outputs.refresh()
  const { draw, end } = createPage(player)
  await draw(<ProTimecodeOutputSettings />)
  const hintAfter = async (happen: () => unknown) => {
    await act(async () => void happen())
    await act(() => player.advance(0.2))
    return document.querySelector('.told')?.textContent
  }
  expect(await hintAfter(() => control.change({ sendSource: 'ltc' }))).toMatch('选择主输出设备')
  expect(await hintAfter(() => ops.changeOutput('hall'))).toBeUndefined()
  await end()
})
