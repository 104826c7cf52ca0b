// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { go } from '../testing/player'

it('plays a card with its fades, and stops it at the out point', async () => {
  const player = await go({
    cards: [{ name: 'song', duration: 60, fadeIn: 2, fadeOut: 4, cueIn: 10, cueOut: 30 }],
  })
  expect(player.card('song').status).toBe('ready')
  await player.open('song')
  await player.advance(1)
  expect(player.heard().song).toBeCloseTo(0.5, 1)
  await player.advance(2)
  expect(player.heard()).toEqual({ song: 1 })
  expect(player.media('song').currentTime).toBeCloseTo(13, 0)
  await player.advance(17.5)
  expect(player.heard()).toEqual({})
  expect(player.media('song').currentTime).toBe(10)
})
