import { expect, it } from 'vitest'
import { playbackClock } from '../../audio/clock'
import { go } from '../../testing/player'

const links = { waveformMarkers: [1], waveformMarkerLinks: [{ time: 1, targetId: 'b' }] }

it('tells what the hall hears while the transport shows a card that is paused', async () => {
  const player = await go({ cards: [{ name: 'a', ...links }, { name: 'b' }] })
  await player.open('a')
  await player.advance(2)
  expect(player.derived.hall()?.id).toBe('a')
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ b: 1 })
  expect(player.derived.transport()).toMatchObject({ track: { id: 'a' }, playing: false })
  expect(player.derived.hall()?.id).toBe('b')
})

it('shows what the hall hears when the card that led has ended, and pauses just that', async () => {
  const player = await go({
    cards: [{ name: 'a', cueOut: 3, ...links }, { name: 'c' }, { name: 'b' }],
    preferences: { postFadeOut: false },
  })
  const { derived } = player
  await player.open('a')
  await player.advance(4)
  player.select('c')
  expect(player.heard()).toEqual({ b: 1 })
  expect(player.store.get().playingId).toBeNull()
  expect(derived.transport()).toMatchObject({ track: { id: 'b' }, playing: true, bus: 'main' })
  expect(player.remote.readTransport()).toMatchObject({ playingTrackId: 'b', isPlaying: true })
  expect(playbackClock.getTransport(derived.transport().positionOf)).toBeCloseTo(3, 0)

  await player.press('Space')
  expect(player.heard()).toEqual({})
  expect(derived.transport()).toMatchObject({ track: { id: 'b' }, stoppedPreview: false, playing: false })
  await player.press('Space')
  await player.advance(0.5)
  expect(player.heard()).toEqual({ b: 1 })
})
