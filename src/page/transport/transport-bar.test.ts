/*
 * Checks the rules behind the clock, the state caption and the play button as plain functions,
 * with hand-made cards, views and decks and without drawing anything.
 */
import { describe, expect, it } from 'vitest'
import { testCard } from '../testing/card'
import { stageState } from './stage-summary'
import { transportButtonPlaying } from './transport-button'
import { clockSeconds } from './wave/time-label'

describe('the large clock', () => {
  // At speed 2, position 60 is 60 / 2 = 30 seconds in, and (90 - 60) / 2 = 15 remain, counted to
  // cueOut and not to the duration of 100. At 89.99 only 0.005 seconds are left, which rounds up
  // to 1.
  const track = testCard('card', { duration: 100, cueOut: 90, playbackRate: 2 })
  const remaining = { remaining: true, precise: false }
  const elapsed = { remaining: false, precise: false }
  it.each([
    ['real seconds at the card’s speed', 60, elapsed, 30],
    ['what remains up to the out point', 60, remaining, 15],
    ['a second until it is over', 89.99, remaining, 1],
    ['nothing after it', 95, remaining, 0],
    ['hundredths without losing one', 2.3, { remaining: false, precise: true }, 1.15],
  ])('counts %s', (_, position, kind, seconds) => {
    expect(clockSeconds(track, position, kind)).toBeCloseTo(seconds)
  })
})

it('says where a card is heard before it says what it is', () => {
  const view = {
    track: testCard('card'),
    stoppedPreview: false,
    playing: true,
    standby: true,
    deck: null,
    positionOf: null,
  }
  // The third view is paused on the monitor and still reads as standby music: the bus counts only
  // while something plays.
  const states = [
    stageState({ ...view, bus: 'monitor' }),
    stageState({ ...view, bus: 'main' }),
    stageState({ ...view, bus: 'monitor', playing: false }),
    stageState({ ...view, bus: 'main', playing: false, stoppedPreview: true }),
    stageState({ ...view, bus: 'main', playing: false, track: null }),
  ]
  expect(states.map(({ caption }) => caption)).toEqual([
    '正在监听',
    '正在播放候场音乐',
    '候场音乐已暂停',
    '已选音乐',
    '待机中',
  ])
})

it('offers to pause from the moment a start is asked for', () => {
  type Deck = NonNullable<Parameters<typeof transportButtonPlaying>[1]>
  // Holds just the fields that these cases need; the cast covers the rest, and disposed and
  // stopRequest are simply undefined.
  const deck = { playRequested: true, pending: true, audio: { paused: true, ended: false } } as Deck
  // Passing false for playing leaves the answer to the deck alone. Its audio is paused, so only
  // pending can make it true, and each later patch overrules that.
  const offers = (patch: Partial<Deck>) => transportButtonPlaying(false, { ...deck, ...patch })
  expect([offers({}), offers({ pending: false })]).toEqual([true, false])
  expect([offers({ playRequested: false }), offers({ disposed: true })]).toEqual([false, false])
  expect(offers({ stopRequest: {} as Deck['stopRequest'] })).toBe(false)
})
