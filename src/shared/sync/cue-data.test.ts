/*
 * Checks the round trip of a card's lyrics, markers, links and timecode: captured by the order of
 * music in one show, judged as data from outside, then applied in a show with other identifiers
 * and a slightly shorter file. The tests share one card and one map of places. The table of
 * refusals spreads one change at a time over data that is otherwise valid.
 */
import { expect, test } from 'vitest'
import { note, song } from '../testing/cards'
import { lyrics } from '../testing/lyrics'
import { applyCueData, captureCueData, validCueData } from './cue-data'

/**
 * 1.00001 and 1.0004 fall together as marker 1. Of the links only the one at 5 survives: one leads
 * to the card itself, the other to a card that `places` lacks.
 */
const card = song('a', {
  duration: 10,
  waveformMarkers: [1.00001, 10, 1.0004, 5],
  waveformMarkerLinks: [
    { time: 5, targetId: 'b' },
    { time: 1, targetId: 'a' },
    { time: 10, targetId: 'note' },
  ],
  lyrics: lyrics('words'),
  channelCopyEnabled: true,
  timecode: { mode: 'custom', start: '01:00:00;00' },
})
const cards = [card, song('b'), note('note')]
const places = new Map([
  ['a', 0],
  ['b', 1],
])

test('a card takes over what the host’s has, with the other computer’s identifiers and length', () => {
  const data = captureCueData(card, places)
  expect(data).toMatchObject({ markers: [1, 5, 10], links: [{ time: 5, target: 1 }] })
  // The marker at 10 fits a file of 9.96 seconds, since 9.96 + 0.05 is 10.01; with 9.94 the limit
  // is 9.99.
  expect(validCueData(JSON.parse(JSON.stringify(data)), 9.96, cards, 0)).toBe(true)
  expect(validCueData(data, 9.94, cards, 0)).toBe(false)

  const theirs = [song('x'), song('y')]
  expect(applyCueData(data, theirs, 9.96)).toEqual({
    lyrics: card.lyrics,
    waveformMarkers: [1, 5, 9.96],
    waveformMarkerLinks: [{ time: 5, targetId: 'y' }],
    channelCopyEnabled: true,
    timecode: { mode: 'custom', start: '01:00:00;00' },
  })
})

test('what the host’s card lacks goes', () => {
  const none = captureCueData(song('b'), places)
  expect(validCueData(none, 60, cards, 1)).toBe(true)
  // The spread clears the card's old values because the fields come back as keys that hold
  // undefined, which toEqual counts as absent.
  expect({ ...card, ...applyCueData(none, cards, 60) }).toEqual({
    ...song('a'),
    duration: 10,
  })
})

test('a start of timecode that nobody can read switches it off', () => {
  // Hours end at 23. Null would mean the common timecode, so the result has to be an explicit
  // "off".
  const odd = song('b', { timecode: { mode: 'custom', start: '24:00:00:00' } })
  expect(captureCueData(odd, places).timecode).toEqual({ mode: 'off' })
})

// Rows with faulty markers empty the links too, so that a link without its marker cannot be the
// reason for the refusal.
test.each([
  ['another field', { color: 'red' }],
  ['markers out of order', { markers: [5, 1], links: [] }],
  ['a marker twice', { markers: [1, 1], links: [] }],
  ['a marker that is no number', { markers: ['1'], links: [] }],
  ['a link beside its marker', { links: [{ time: 4, target: 1 }] }],
  ['a link to the card itself', { links: [{ time: 5, target: 0 }] }],
  ['a link to a text card', { links: [{ time: 5, target: 2 }] }],
  ['a link to nowhere', { links: [{ time: 5, target: 3 }] }],
  ['two links on a marker', { links: [1, 1].map((target) => ({ time: 5, target })) }],
  ['lyrics that nobody has cleaned', { lyrics: { ...card.lyrics, fileName: ' words ' } }],
  ['a frame too many', { timecode: { mode: 'custom', start: '00:00:00:30' } }],
])('refuses %s', (_name, change) => {
  expect(validCueData({ ...captureCueData(card, places), ...change }, 10, cards, 0)).toBe(false)
})
