// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { go } from '../../testing/player'

const cards = [{ name: 'a' }, { name: 'b' }, { name: 'c' }]

it('goes through the show, and stops at its ends', async () => {
  const player = await go({ cards })
  await player.open('a')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
  await player.press('PageUp')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1 })
  await player.press('PageUp')
  expect(player.store.get().infoNotice).toBe('已到第一首音乐')
  expect(player.heard()).toEqual({ a: 1 })
})

it('counts a second press from the card that is starting', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.commands.onNext()
  player.commands.onNext()
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
})

it('the card that the operator has just selected is next', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.select('c')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
  // The stopped card was the show's progress: it doesn't play again.
  await player.press('PageUp')
  await player.advance(0.5)
  await player.press('Escape')
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ c: 1 })
})

it('goes on from the same place while another category is looked at', async () => {
  const player = await go({ cards: [...cards, { name: 'other', categoryId: '' }] })
  player.ops.chooseCategory('category')
  await player.open('a')
  player.ops.chooseCategory(null)
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})

it('tries a card that could not start again, and never skips it', async () => {
  const player = await go({ cards })
  await player.open('a')
  player.ops.patchTrack('b', { status: 'error', error: 'the file is gone' })
  await player.press('PageDown')
  expect(player.store.get().infoNotice).toBe('the file is gone')
  player.ops.patchTrack('b', { status: 'ready', error: undefined })
  await player.press('PageDown')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})
