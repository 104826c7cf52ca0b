/*
 * Checks which saved libraries are accepted or refused, by changing one thing at a time in a sound
 * record. A card under test is wrapped in a show and the show in a library, so a row about a card
 * passes through the checks of the library and the show before the card rules judge it. Later
 * cases cover what no single card can show, such as identifiers shared between shows and the step
 * from an accepted library to a loadable one.
 */
import { expect, it } from 'vitest'
import { category, note, show, song } from '../../testing/cards'
import { isLoadablePersistedState, isPersistedState, isPersistedStateDocument } from './library-check'

/**
 * Volume, scale and grid are absent here without harm, as the check doesn't look at them; `fields`
 * comes last and can add or replace any entry.
 */
const library = (projects: unknown, fields: object = {}) => ({ version: 1, projects, ...fields })
/**
 * With an empty list of categories, a card naming the room "gone" still passes: the check never
 * compares a card's category or standby room with those of the show.
 */
const withCard = (card: object) => isPersistedState(library([show([card as never], { categories: [] })]))

// Ranges include their ends, so -12 semitones and speed 2 pass while 12.5 and 2.01 fail. A
// category cell need only be a finite number, which lets -3 through.
it.each<[string, object, boolean]>([
  ['a negative duration', { duration: -0.5 }, false],
  ['an out point that is missing', { cueOut: undefined }, false],
  ['an unknown kind', { kind: 'video' }, false],
  ['an empty identifier', { id: '' }, false],
  ['an invalid colour', { cardColor: 'red' }, false],
  ['a jump that is no flag', { jumpToStandby: 'yes' }, false],
  ['a standby room that is missing', { standbyCategoryId: 'gone' }, true],
  ['a category that is missing', { categoryId: 'gone' }, true],
  ['a note card’s field', { stageAssistantAutoSend: false }, false],
  ['text content out of form', { noteFontSize: 13 }, false],
  ['pitch at its limits', { pitchSemitones: -12 }, true],
  ['pitch past its limits', { pitchSemitones: 12.5 }, false],
  ['speed at its limit', { playbackRate: 2 }, true],
  ['speed past its limit', { playbackRate: 2.01 }, false],
  ['gain at its limit', { loudnessGainDb: -120 }, true],
  ['the last all-music cell', { allSlot: 20000 }, true],
  ['a cell past it', { allSlot: 20001 }, false],
  ['half a cell', { allSlot: 3.5 }, false],
  ['an odd category cell', { slot: -3 }, true],
  ['a peak above 1', { waveform: [0.5, 1.01] }, false],
  ['no peaks', { waveform: [] }, true],
  ['a font scale out of range', { tagFontScale: 9 }, true],
  ['unreadable lyrics', { lyrics: 5 }, true],
])('judges a music card with %s', (_, fields, accepted) => {
  expect(withCard({ ...song('a'), ...fields })).toBe(accepted)
})

// A text card must carry the required sound fields with their silent values (0, an empty text,
// "ready") but must not carry optional music fields at all. Automatic sending belongs to the kind
// "note" alone, so even false is refused on a sheet.
it.each<[string, object, boolean]>([
  ['as the normaliser leaves it', {}, true],
  ['with automatic sending', { stageAssistantAutoSend: true }, true],
  ['that is a sheet with automatic sending', { kind: 'program', stageAssistantAutoSend: false }, false],
  ['with a tag', { tagLabel: 'A' }, false],
  ['with a play key', { quickPlayKey: 'KeyA' }, false],
  ['with a duration', { duration: 1 }, false],
  ['that is being checked', { status: 'checking' }, false],
  ['with a file name', { fileName: 'a.mp3' }, false],
])('judges a text card %s', (_, fields, accepted) => {
  expect(withCard({ ...note('n'), ...fields })).toBe(accepted)
})

// Card identifiers are collected over the whole library, category identifiers anew for each show;
// hence a repeated card fails and a repeated category passes. Null is allowed for the category on
// screen, but not for the show.
it.each<[string, unknown, boolean]>([
  ['no show', library([]), true],
  ['one card in two shows', library([show([song('a')]), show([song('a')], { id: 'other' })]), false],
  [
    'one category identifier in two shows',
    library([
      show([song('a', { categoryId: 'x' })]),
      show([song('b', { categoryId: 'x' })], { id: 'other' }),
    ]),
    true,
  ],
  [
    'a category without colour',
    library([show([], { categories: [{ id: 'x', name: 'x' } as never] })]),
    false,
  ],
  [
    'a standby mark that is a text',
    library([show([], { categories: [category('x', { isStandby: 'yes' as never })] })]),
    false,
  ],
  ['sequential play of a missing category', library([show([], { sequentialCategoryId: 'x' })]), false],
  ['an unknown sort mode', library([show([], { sortMode: 'size' as never })]), false],
  ['no category on screen', library([], { activeCategoryId: null }), true],
  ['no show on screen', library([], { activeProjectId: null }), false],
  ['another version', { ...library([]), version: '1' }, false],
  ['a list', [], false],
])('judges a library with %s', (_, value, accepted) => {
  expect(isPersistedState(value)).toBe(accepted)
})

it('loads only a library with a show, in a document of this version', () => {
  const data = library([show([])])
  expect([isLoadablePersistedState(data), isLoadablePersistedState(library([]))]).toEqual([true, false])
  expect(isPersistedStateDocument({ version: 1, updatedAt: 5, data })).toBe(true)
  // The data is sound here, so the refusal comes from the version alone: the text "1" is not
  // converted to a number.
  expect(isPersistedStateDocument({ version: '1', data })).toBe(false)
  expect(isPersistedStateDocument([{ version: 1, data }])).toBe(false)
})
