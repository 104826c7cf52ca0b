// @vitest-environment jsdom

import { act } from 'react'
import { expect, it } from 'vitest'
import { createPage } from '../../testing/draw'
import { go } from '../../testing/player'
import { TrackTimecode } from '../card/track-timecode'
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

it('takes starts that were typed with the wide colons of an input method', async () => {
  const player = await go({ cards: [{ name: 'song', timecode: { mode: 'custom', start: '02:00:00:00' } }] })
  player.control.change({ timecodeEnabled: true })
  const { draw, end } = createPage(player)
  const type = (placeholder: string, text: string) =>
    act(async () => {
      const field = document.querySelector<HTMLInputElement>(`[placeholder="${placeholder}"]`)!
      field.focus()
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text)
      field.dispatchEvent(new Event('input', { bubbles: true }))
    })
  await draw(
    <>
      <ProTimecodeOutputSettings />
      <TrackTimecode card={player.card('song')} />
    </>,
  )
  await type('HH:MM:SS:FF', '11：00：00；00')
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true })
  await act(async () => void document.activeElement!.dispatchEvent(enter))
  expect(player.card('song').timecode).toEqual({ mode: 'custom', start: '11:00:00;00' })
  await type('01:00:00:00', '10：00：00：00')
  await act(async () => (document.activeElement as HTMLElement).blur())
  expect(player.control.settings.get().value.outputOffset).toBe('10:00:00:00')
  await end()
})
