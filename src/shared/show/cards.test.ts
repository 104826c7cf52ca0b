/*
 * Pins down how cards are repaired, bound to a standby room, given a playing range and named with
 * identifiers. Inputs to the normalisers are mostly frozen, so a repair that wrote into its
 * argument would throw instead of passing unnoticed. Comparisons are strict where a dropped field
 * has to be absent and not merely undefined.
 */
import { expect, it } from 'vitest'
import { category, frozen, note, song } from '../testing/cards'
import { makeId, normalizeNoteTrack, normalizeStandbyTarget } from './cards'
import { cueEnd, cueStart } from './cue-range'
import type { Track } from './records'

/**
 * The cast lets values of wrong types in, as a saved file could hold them.
 */
const odd = (fields: object) => frozen({ ...song('a'), ...fields } as Track)

// In the last row the label is 41 units long, one over the limit of 40. A plain cut at 40 would
// split the emoji's surrogate pair, so 39 remain.
it.each([
  ['an exact font scale of 1', { noteFontScale: 1 }, {}],
  ['font scales out of range', { noteFontScale: 1.6, tagFontScale: '1' }, {}],
  ['a note card’s field', { stageAssistantAutoSend: true }, {}],
  ['odd channel fields', { channelMode: 'mono', monitorOutput: 1, channelCopyEnabled: null }, {}],
  ['control characters in a tag', { tagLabel: 'A\n\tB' }, { tagLabel: 'A B' }],
  ['a tag that ends in half a character', { tagLabel: `${'x'.repeat(39)}😀` }, { tagLabel: 'x'.repeat(39) }],
])('repairs a music card with %s', (_, fields, kept) => {
  expect(normalizeNoteTrack(odd(fields))).toStrictEqual({ ...song('a'), ...kept })
})

it('answers the very music card when it is sound', () => {
  const card = frozen(
    song('a', { noteFontScale: 0.5, tagFontScale: 1.5, tagLabel: '开场', monitorOutput: false }),
  )
  // Identity, not equality: a sound card has to come back as the same record.
  expect(normalizeNoteTrack(card)).toBe(card)
})

it('takes the fields of music off a text card and keeps its own', () => {
  const music = {
    mediaId: 'x',
    quickPlayKey: 'KeyA',
    volumeRatio: 40,
    duration: 120,
    solo: true,
    cardColor: 'red',
  }
  const card = normalizeNoteTrack(frozen({ ...note('n', { noteText: 'Hi' }), ...music } as unknown as Track))
  // The 120 seconds and the solo flag are overwritten by the silent values, not removed, because a
  // text card still has these fields.
  expect(card).toMatchObject({ duration: 0, solo: false, status: 'ready', title: 'Hi', noteText: 'Hi' })
  // 'red' goes because it is not of the form # and six hex digits; a valid `cardColor` would stay
  // on a text card.
  for (const field of ['mediaId', 'quickPlayKey', 'volumeRatio', 'cardColor'])
    expect(card).not.toHaveProperty(field)
})

// The flag survives only as a real boolean on a note; a program loses even a valid one.
it.each([
  ['note', true, true],
  ['note', 'yes', undefined],
  ['program', true, undefined],
] as const)('a %s card with automatic sending %s keeps %s', (kind, stageAssistantAutoSend, kept) => {
  const card = { ...note('n'), kind, stageAssistantAutoSend } as Track
  expect(normalizeNoteTrack(card).stageAssistantAutoSend).toBe(kept)
})

const room = (id: string) => category(id, { isStandby: true })

// In the third case the named room 'gone' is looked up as it stands. The fallback to a single room
// applies only when no room is named, so 'r' is not taken.
it.each([
  [
    'takes the only room',
    { jumpToStandby: true },
    [room('r')],
    { jumpToStandby: true, standbyCategoryId: 'r' },
  ],
  ['stops between two rooms', { jumpToStandby: true }, [room('r'), room('s')], { jumpToStandby: false }],
  [
    'stops when its room is gone, though there is another',
    { jumpToStandby: true, standbyCategoryId: 'gone' },
    [room('r')],
    { jumpToStandby: false },
  ],
  [
    'forgets a room it doesn’t jump to',
    { jumpToStandby: false, standbyCategoryId: 'r' },
    [room('r')],
    { jumpToStandby: false },
  ],
])('a card that jumps to standby %s', (_, fields, categories, result) => {
  expect(normalizeStandbyTarget(frozen(song('a', fields)), categories)).toStrictEqual({
    ...song('a'),
    ...result,
  })
})

// A cue-out of 0 or beyond the duration plays to the end, 10. One before the cue-in gives an empty
// range, 6 to 6, and without a duration both ends are 0.
it.each([
  [{ duration: 10, cueIn: 2, cueOut: 0 }, 2, 10],
  [{ duration: 10, cueIn: 2, cueOut: 99 }, 2, 10],
  [{ duration: 10, cueIn: 6, cueOut: 4 }, 6, 6],
  [{ duration: 0, cueIn: 6, cueOut: 4 }, 0, 0],
])('%o plays from %d to %d', (card, start, end) => {
  expect([cueStart(card), cueEnd(card)]).toEqual([start, end])
})

it('makes identifiers of the fixed form', () => {
  // The random part may be shorter than seven characters when the fraction has few base-36 digits.
  expect(makeId('track')).toMatch(/^track-\d{13}-[0-9a-z]{1,7}$/)
})
