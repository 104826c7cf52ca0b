// @vitest-environment jsdom
import { act } from 'react'
import { expect, test } from 'vitest'
import { createPage } from '../../testing/draw'
import { go, testLibrary, testShow } from '../../testing/player'
import { EditDialog } from './edit-dialog'

// Draws the dialog in a real document and starts the card from a phone while the question is
// already open. The warning has to follow the player's state, not the state at the time of asking.
test('who deletes a card or a show is warned of its music in the hall, also when that begins under the question', async () => {
  const other = { ...testShow([{ name: 'b' }]), id: 'other' }
  const player = await go({ library: testLibrary([testShow([{ name: 'a' }]), other]) })
  const page = createPage(player)
  await page.draw(<EditDialog />)
  const warning = () => document.querySelector('[role="alert"]')?.textContent
  // `act` lets React finish drawing before the warning is read.
  const phonePlays = () =>
    act(async () => {
      void player.ops.playCue(player.card('a'), { by: 'phone' })
      await player.advance(0.5)
    })

  player.select('a')
  await act(() => player.press('Delete'))
  expect(warning()).toBeUndefined()
  await phonePlays()
  expect(warning()).toBe('正在播放的音乐会立即停止。')

  // `a` is still playing and belongs to `show`, so only the deletion of that show may warn.
  for (const [targetId, says] of [
    ['show', true],
    ['other', false],
  ] as const) {
    await act(async () => player.ops.openProjectDialog('delete', player.library.project(targetId)!))
    expect(warning() !== undefined).toBe(says)
  }
  await page.end()
  player.scope.dispose()
})
