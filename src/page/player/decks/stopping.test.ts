import { expect, it } from 'vitest'
import { go } from '../../testing/player'

it('Escape stops everything at once, or with the fade of the preference', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  await player.press('Escape')
  expect(player.heard()).toEqual({})

  player.env.preferences.set({ escapeFadeOut: true, escapeFadeOutSeconds: 3 })
  await player.open('song')
  await player.press('Escape')
  await player.advance(1.5)
  expect(player.heard().song).toBeCloseTo(0.25, 1)
  // A second press never makes the fade longer.
  await player.press('Escape')
  await player.advance(1.6)
  expect(player.heard()).toEqual({})
  expect(player.store.get()).toMatchObject({ playingIds: [], playingId: null })
})

it('nothing can be resumed after everything was stopped', async () => {
  const player = await go({ cards: [{ name: 'song' }] })
  await player.open('song')
  await player.advance(20)
  await player.press('Space')
  await player.press('Escape')
  await player.press('Space')
  await player.advance(1)
  expect(player.media('song').currentTime).toBeCloseTo(1, 0)
})

it('a paused song is over once another one has taken its place, whatever was selected meanwhile', async () => {
  const player = await go({ cards: ['a', 'b', 'c'].map((name) => ({ name, duration: 10 })) })
  await player.open('a')
  await player.advance(5)
  await player.press('Space')
  for (const name of ['b', 'c']) {
    player.select(name)
    await player.advance(0.5)
  }
  await player.press('Enter')
  await player.advance(11)
  await player.press('Space')
  await player.advance(1)
  expect(player.heard()).toEqual({ c: 1 })
})

it('a fade ends at the out point, and starts nothing there', async () => {
  const cards = [{ name: 'first', cueOut: 10 }, { name: 'second' }]
  const player = await go({ cards, preferences: { stopButtonFadeOut: true, stopButtonFadeOutSeconds: 5 } })
  await player.open('first')
  await player.advance(9)
  player.ops.requestStopAll()
  await player.advance(1.2)
  expect(player.heard()).toEqual({})
  await player.advance(5)
  expect(player.store.get().playingIds).toEqual([])
})

it('tells other subjects what each deck does, from its start to the end of its fade', async () => {
  const player = await go({ cards: [{ name: 'song', fadeIn: 2, cueIn: 5 }] })
  const song = () => player.ops.readDecks().find(({ id }) => id === 'song')
  player.ops.handlePlayTrack(player.card('song'))
  await player.advance(0)
  expect(song()).toMatchObject({ bus: 'main', phase: 'starting' })
  await player.advance(1)
  expect(song()).toMatchObject({ phase: 'sounding', seeking: false, stop: null, fadeInUntil: 7 })
  player.media('song').stall(true)
  await player.advance(0.1)
  expect(song()).toMatchObject({ phase: 'stalled' })
  player.media('song').stall(false)
  await player.advance(2)
  player.ops.fadeStopAll(4)
  await player.advance(1)
  expect(song()).toMatchObject({ phase: 'sounding', stop: { mode: 'rewind' } })
  expect(song()?.stop?.remaining).toBeCloseTo(3, 1)
  await player.advance(4)
  expect(song()).toMatchObject({ phase: 'silent', position: 5, stop: null })
})

it('whatever is pressed in a burst, the last command wins', async () => {
  const player = await go({ cards: [{ name: 'a' }, { name: 'b' }, { name: 'c' }] })
  const [a, b, c] = ['a', 'b', 'c'].map((name) => player.card(name))
  const steps = [
    () => player.ops.handlePlayTrack(a!),
    () => player.ops.handlePlayTrack(b!),
    () => player.commands.onSpace(),
    () => player.ops.handlePlayTrack(c!),
    () => player.commands.onNext(),
    () => player.ops.requestStopAll(),
  ]
  // Every step before, during and after the work of the one before it.
  for (const pause of [0, 0.001, 0.02]) {
    for (const step of steps) {
      step()
      await player.advance(pause)
    }
    await player.advance(2)
    expect(player.heard()).toEqual({})
    expect(player.store.get()).toMatchObject({ playingIds: [], pendingNavigationId: null, errorNotice: null })

    for (const step of steps.toReversed()) {
      step()
      await player.advance(pause)
    }
    await player.advance(2)
    expect(player.heard()).toEqual({ a: 1 })
  }
  const busy = [...player.engine.decks.values()].filter((deck) => deck.pending || deck.playRequested)
  expect(busy).toHaveLength(1)
})
