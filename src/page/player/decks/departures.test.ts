import { expect, it } from 'vitest'
import { go, testLibrary, testShow } from '../../testing/player'

const cards = [{ name: 'a', solo: false }, { name: 'b', solo: false }, { name: 'c' }, { name: 'd' }]

it('a deleted card is silent at once, and the transport goes over to what still sounds', async () => {
  const player = await go({ cards })
  await player.open('a')
  await player.open('b')
  expect(player.store.get()).toMatchObject({ playingId: 'b', playingIds: ['a', 'b'] })
  player.ops.letCardsGo(['b'])
  await player.advance(0.1)
  expect(player.heard()).toEqual({ a: 1 })
  expect(player.store.get()).toMatchObject({ playingId: 'a', playingIds: ['a'] })
})

it('a card that is deleted while it starts never sounds, and one that was paused is not resumed', async () => {
  const player = await go({ cards })
  void player.ops.playCue(player.card('c'))
  expect(player.ops.isCardInUse('c')).toBe(true)
  player.ops.letCardsGo(['c'])
  await player.advance(1)
  expect(player.heard()).toEqual({})

  await player.open('d')
  await player.advance(20)
  await player.press('Space')
  expect(player.ops.isCardInUse('d')).toBe(false)
  player.ops.letCardsGo(['d'])
  expect(player.store.get().playingId).toBeNull()
  await player.open('d')
  expect(player.media('d').currentTime).toBeLessThan(1)
})

it('a deck whose file is replaced keeps its card in the sequence', async () => {
  const show = testShow(
    [
      { name: 'a', duration: 10 },
      { name: 'b', duration: 10 },
    ],
    { sequential: true },
  )
  const player = await go({ library: testLibrary([show]) })
  await player.open('a')
  player.ops.letDecksGo(['b'])
  await player.advance(12)
  expect(player.heard()).toEqual({ b: 1 })
})

it('a start is known as a new one, also where the card has got another deck', async () => {
  const player = await go({ cards: [{ name: 'a' }] })
  const start = async () => {
    await player.open('a')
    return player.ops.readDecks()[0]!.generation
  }
  const first = await start()
  player.ops.letDecksGo(['a'])
  expect(await start()).not.toBe(first)
})
