import { expect, it } from 'vitest'
import { go } from '../../testing/player'

const layers = ['a', 'b', 'c'].map((name) => ({ name, solo: false }))

it('starts the selected cards together', async () => {
  const player = await go({ cards: layers })
  player.select('a', 'b', 'c')
  await player.press('Enter')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1, b: 1, c: 1 })
  expect(player.store.get().playingId).toBe('a')
})

it('names the cards that failed in one notice, while the others play', async () => {
  const player = await go({ cards: layers })
  for (const name of ['a', 'b']) player.audio.files.set(player.card(name).src!, { errorCode: 4 })
  player.select('a', 'b', 'c')
  await player.press('Enter')
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
  expect(player.store.get().playingId).toBe('c')
  expect(player.store.get().errorNotice).toMatch('2 首音乐未能开始播放（a、b）')
})

it('of solo cards only the one that is meant plays, also when the selection moves on at once', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }, { name: 'c' }] })
  player.select('a', 'b')
  player.commands.onEnter()
  player.select('c')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1 })
})

it('gives the transport to the member that was clicked while they started', async () => {
  const player = await go({ cards: layers })
  player.select('a', 'b')
  player.commands.onEnter()
  player.select('b')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ a: 1, b: 1 })
  expect(player.store.get().playingId).toBe('b')
})

it('leaves the transport to a card that the operator chose meanwhile', async () => {
  const player = await go({ cards: [...layers, { name: 'now', solo: false }] })
  await player.open('now')
  player.select('a', 'b')
  player.commands.onEnter()
  player.select('now')
  await player.advance(0.5)
  expect(Object.keys(player.heard()).sort()).toEqual(['a', 'b', 'now'])
  expect(player.store.get().playingId).toBe('now')
})
