// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { Command } from '../commands'
import { createPage } from '../page'
import type { HeldState } from '../state'
import { createTransport } from './transport'

test('the play button means the card that could be read there, or was chosen on this phone', async () => {
  vi.useFakeTimers()
  document.body.innerHTML =
    '<p id="now-label"></p><p id="now-title"></p><p id="now-selected"></p><p class="now-clock"></p><button data-command="play"></button>'
  const page = createPage()
  const played: unknown[] = []
  createTransport(page, {
    send: async (command: Command) => played.push('trackId' in command && command.trackId) > 0,
  })
  const tracks = ['a', 'b', 'c'].map((id) => ({ id, name: id }))
  const select = (selectedTrackId: string) =>
    page.set({ connection: 'connected', state: { tracks, selectedTrackId } as unknown as HeldState })
  const tapAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    document.querySelector('button')!.click()
  }
  select('a')
  await tapAfter(0)
  await vi.advanceTimersByTimeAsync(1000)
  select('b')
  await tapAfter(100)
  await tapAfter(300)
  page.set({ settling: true })
  select('c')
  page.set({ settling: false })
  await tapAfter(100)
  expect(played).toEqual(['a', 'a', 'b', 'c'])
})

test('a command is given by each press of a finger, and once, whether the browser makes a click of it or not', () => {
  document.body.innerHTML =
    '<p id="now-label"></p><p id="now-title"></p><p id="now-selected"></p><p class="now-clock"></p><button data-command="stop"></button>'
  const page = createPage()
  const sent: string[] = []
  createTransport(page, { send: async ({ type }: Command) => sent.push(type) > 0 })
  page.set({ connection: 'connected', state: { tracks: [{ id: 'a' }] } as unknown as HeldState })
  const button = document.querySelector('button')!
  document.elementFromPoint = () => button
  const happen = (type: string, detail: number) =>
    button.dispatchEvent(
      Object.assign(new MouseEvent(type, { bubbles: true, detail }), { pointerType: 'touch' }),
    )
  happen('pointerup', 0)
  expect(sent).toEqual(['stop'])
  happen('pointerup', 0)
  happen('click', 1)
  expect(sent).toEqual(['stop', 'stop'])
})
