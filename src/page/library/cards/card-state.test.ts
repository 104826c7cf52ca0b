import { expect, test } from 'vitest'
import { note, song } from '#shared/testing/cards'
import { type CardProps, cardState } from './card-state'

const LOOKS = { playedTrackStyle: true, fullCardColor: false, locale: 'zh' } as const

const state = (props: Partial<CardProps>, looks: Partial<typeof LOOKS> | object = {}) =>
  cardState({ track: song('a'), monitorEnabled: true, dropPlacement: null, ...props } as CardProps, {
    ...LOOKS,
    ...looks,
  })

const played = song('a', { hasPlayed: true })

test.each<[string, Partial<CardProps>, string, string | undefined]>([
  ['idle', {}, 'coloured', 'selection'],
  ['selected', { selected: true }, 'selected coloured', 'selection'],
  ['chosen by "next", not started', { selected: true, selectionPending: true }, 'coloured', 'selection'],
  ['playing', { nowPlaying: true, track: played }, 'playing', 'playing'],
  ['paused', { isPrimary: true, track: played }, 'paused coloured', 'selection'],
  ['played', { track: played }, 'coloured played', 'selection'],
  ['broken, although it was played', { track: { ...played, status: 'error' } }, 'failed', undefined],
  [
    'broken while it sounds',
    { nowPlaying: true, track: song('a', { status: 'error' }) },
    'playing',
    undefined,
  ],
  ['in preparation', { preparing: true, playbackFailure: 'x' }, 'preparing', undefined],
  ['being started', { starting: true, track: song('a', { status: 'checking' }) }, 'starting', undefined],
  ['interrupted', { playbackFailure: 'x' }, 'interrupted', undefined],
  ['for the ears', { track: song('a', { monitorOutput: true }) }, 'monitor', undefined],
  ['a note', { track: note('a'), stopAfterPlaying: true }, 'text', undefined],
])('a card that is %s', (_, props, classes, surface) => {
  expect(state(props)).toMatchObject({ classes, surface })
})

test('coloured cards wear their colour, and the colour of played ones when they were', () => {
  expect(state({}, { fullCardColor: true }).surface).toBe('idle')
  expect(state({ track: played }, { fullCardColor: true }).surface).toBe('played')
  expect(state({ track: played }, { playedTrackStyle: false }).played).toBe(false)
})

test('the name in lists stands for the title, unless it is blank; the time is what the listener hears', () => {
  expect(state({ track: song('a', { note: ' Opening ' }) }).title).toBe('Opening')
  expect(state({ track: song('a', { note: '  ' }) }).title).toBe('a')
  expect(state({ track: song('a', { duration: 90, playbackRate: 1.5 }) }).time).toBe('01:00')
})
