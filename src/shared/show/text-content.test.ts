/*
 * Pins down how stored text cards are repaired and which ones pass as stored. Run lists go
 * straight to `normalizeNoteRuns`, while whole cards go through the `content` helper.
 * `validNoteContent` refuses some things that repair would mend, such as a stray field in a run,
 * yet accepts others that repair still changes, such as an empty run.
 */
import { describe, expect, it } from 'vitest'
import { frozen } from '../testing/cards'
import type { TextTrack } from './records'
import { normalizeNoteContent, normalizeNoteRuns, validNoteContent } from './text-content'

const RED = '#ff0000'

describe('coloured runs', () => {
  // An unknown colour costs one run its colour, but a mismatch in the text costs all of them:
  // 'Hell' covers 4 of 5 characters, so one plain run comes back.
  it.each([
    [
      'merges neighbours of one colour',
      'Hello',
      [
        { text: 'Hel', color: RED },
        { text: 'lo', color: RED },
      ],
      [{ text: 'Hello', color: RED }],
    ],
    ['merges neighbours without colour', 'Hello', [{ text: 'He' }, { text: 'llo' }], [{ text: 'Hello' }]],
    ['keeps the text of an unknown colour', 'Hello', [{ text: 'Hello', color: 'red' }], [{ text: 'Hello' }]],
    ['drops other fields', 'Hello', [{ text: 'Hello', size: 3 }], [{ text: 'Hello' }]],
    ['gives up colours that stop short', 'Hello', [{ text: 'Hell', color: RED }], [{ text: 'Hello' }]],
    ['gives up colours of another text', 'Hello', [{ text: 'World', color: RED }], [{ text: 'Hello' }]],
    ['gives up a run that is no text', 'Hello', [{ text: 5 }], [{ text: 'Hello' }]],
    [
      'gives up too many runs',
      'x'.repeat(513),
      Array.from('x'.repeat(513), (text) => ({ text })),
      [{ text: 'x'.repeat(513) }],
    ],
    ['has none for no text', '', [{ text: '' }, { text: '' }], []],
  ])('%s', (_, text, runs, result) => {
    expect(normalizeNoteRuns(text, frozen(runs))).toEqual(result)
  })

  it('answers the very list that is in normal form', () => {
    const runs = frozen([{ text: 'He', color: RED }, { text: 'llo' }])
    // `toEqual` would pass for a copy, too. Neither run is empty and their colours differ, so
    // nothing counts as changed.
    expect(normalizeNoteRuns('Hello', runs)).toBe(runs)
  })
})

/**
 * `kind` stands before the spread, so that a row can override it with 'program'.
 */
const content = (card: object) => normalizeNoteContent({ kind: 'note', ...card } as Partial<TextTrack>)

describe('cards of older versions', () => {
  it.each([
    ['puts the title before the text', { title: 'Intro', noteText: 'Line' }, 'Intro\nLine', 'Intro'],
    ['leaves a generic title out', { title: 'NEW NOTE', noteText: 'Line' }, 'Line', 'Line'],
    [
      'leaves a title out that the text begins with',
      { title: ' Line ', noteText: '\r\nLine\r\nTwo' },
      '\r\nLine\r\nTwo',
      'Line',
    ],
    ['makes the title the text of an empty card', { title: ' Intro', noteText: '' }, ' Intro', 'Intro'],
    [
      'never touches a current card',
      { title: 'Intro', noteText: 'Line', noteContentVersion: 1 },
      'Line',
      'Line',
    ],
    ['never touches a card with runs', { title: 'Intro', noteText: 'Line', noteRuns: [] }, 'Line', 'Line'],
  ])('%s', (_, card, noteText, title) => {
    const once = content(card)
    expect(once).toMatchObject({ noteText, title })
    // The first pass stamps version 1, which makes the second return the text before it looks at
    // the title.
    expect(content(once)).toEqual(once)
  })
})

// Titles end at 160 code units: 159 letters and an emoji of two make 161, so the emoji goes whole.
it.each([
  ['a blank note', { noteText: ' \n ' }, { title: '提示卡' }],
  ['a sheet with an empty name', { kind: 'program', programName: '' }, { title: '节目单', programName: '' }],
  ['a title cut inside a character', { noteText: `${'x'.repeat(159)}😀` }, { title: 'x'.repeat(159) }],
  ['a small size', { noteFontSize: 13.6 }, { noteFontSize: 14 }],
  ['an old sheet’s paper', { kind: 'program', cardColor: '#B4F0F0' }, { programBackground: '#B4F0F0' }],
])('normalises %s', (_, card, result) => {
  expect(content(card)).toMatchObject(result)
})

it('gives a named sheet no paper of its own accord', () => {
  // Only a sheet without a `programName` text takes its paper from `cardColor`.
  expect(content({ kind: 'program', programName: 'A', cardColor: RED }).programBackground).toBeUndefined()
})

// Sizes are held against 14 to 48 without rounding, so 30.4 passes and 13.6 fails. Runs without
// `noteText` are measured against an empty text.
it.each([
  [{}, true],
  [{ noteFontSize: 30.4 }, true],
  [{ noteFontSize: 13.6 }, false],
  [{ noteText: 'Hi', noteRuns: [{ text: 'H' }, { text: '' }, { text: 'i' }] }, true],
  [{ noteText: 'Hi', noteRuns: [{ text: 'Hi', size: 3 }] }, false],
  [{ noteText: 'Hi', noteRuns: [{ text: 'H' }] }, false],
  [{ noteRuns: [{ text: 'Hi' }] }, false],
  [{ noteContentVersion: 2 }, false],
])('accepts %o as stored: %s', (card, accepted) => {
  expect(validNoteContent(card)).toBe(accepted)
})
