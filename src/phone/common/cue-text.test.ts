// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest'
import type { PhoneTextCue } from '#shared/remote/records'
import { fillSelect, fontSize, paint } from './cue-text'

/**
 * The runs joined together spell the text exactly; a patch that changes only one of the two makes
 * them disagree.
 */
const cue = (patch: Partial<PhoneTextCue> = {}): PhoneTextCue => ({
  id: 'a',
  kind: 'note',
  name: 'A',
  text: 'red <b>blue</b>',
  runs: [{ text: 'red ', color: '#ff0000' }, { text: '<b>blue</b>' }],
  fontSize: 30,
  ...patch,
})

let reader: HTMLElement
beforeEach(() => {
  reader = document.createElement('div')
})

test('a text stands in its colours, and is never markup', () => {
  paint(reader, cue(), undefined, '')
  expect(reader.textContent).toBe('red <b>blue</b>')
  // A run without a colour sets none of its own, so it takes the ink of the reader.
  expect(Array.from(reader.children, (run) => (run as HTMLElement).style.color)).toEqual([
    'rgb(255, 0, 0)',
    '',
  ])
  // These runs don't spell the text of the card; one child is expected in place of the two
  // coloured ones.
  paint(reader, cue({ runs: [{ text: 'something else' }] }), undefined, '')
  expect(reader.children).toHaveLength(1)
})

test('painting the same card again keeps the place of the reader, another one begins at the top', () => {
  paint(reader, cue(), 20, '')
  reader.scrollTop = 90
  const run = reader.firstChild
  paint(reader, cue(), 22, '')
  // The size is no part of the key that `paint` compares, so going from 20 to 22 only restyles and
  // the same node stays, and with it a selection.
  expect(reader.firstChild).toBe(run)
  paint(reader, cue({ text: 'new', runs: [] }), 22, '')
  // The new text rebuilds the content, but the id is still 'a', so the scroll position is put
  // back.
  expect(reader.scrollTop).toBe(90)
  paint(reader, cue({ id: 'b' }), 22, '')
  expect(reader.scrollTop).toBe(0)
})

// The inks are DARK_INK and LIGHT_INK as the DOM reports them: #172A20 becomes rgb(23, 42, 32).
// The paper is read from a custom property, which keeps the text as it was written.
test.each([
  { what: 'white paper', look: { cardColor: '#ffffff' }, ink: 'rgb(23, 42, 32)', paper: '#ffffff' },
  { what: 'black paper', look: { cardColor: '#000000' }, ink: 'rgb(240, 245, 235)', paper: '#000000' },
  {
    what: 'an ink of its own',
    look: { cardColor: '#ffffff', textColor: '#00ff00' },
    ink: 'rgb(0, 255, 0)',
    paper: '#ffffff',
  },
  {
    what: 'a programme of today, whose card colour is no paper',
    look: { kind: 'program' as const, cardColor: '#ffffff', documentStyleVersion: 1 as const },
    ink: '',
    paper: 'transparent',
  },
  {
    what: 'a programme of older versions',
    look: { kind: 'program' as const, cardColor: '#ffffff' },
    ink: 'rgb(23, 42, 32)',
    paper: '#ffffff',
  },
])('can be read on $what', ({ look, ink, paper }) => {
  paint(reader, cue(look), undefined, '')
  expect(reader.style.color).toBe(ink)
  expect(reader.style.getPropertyValue('--cue-card-color')).toBe(paper)
})

// Null and '' would both turn into the number 0 and be clamped to 16, so they're sent to the
// fallback first. 9 and 90 are numbers and end at the limits.
test.each([
  [null, 22],
  ['', 22],
  ['31.6', 32],
  [9, 16],
  [90, 48],
])('a stored size of %j letters as %i px', (value, size) => {
  expect(fontSize(value)).toBe(size)
})

test('a list to choose from forgets a choice that is gone, and is not rebuilt under the finger', () => {
  const list = document.createElement('select')
  const fill = (ids: string[], id: string, more?: string) =>
    fillSelect(
      list,
      ids.map((one) => ({ id: one })),
      id,
      'Choose',
      (item) => item.id,
      more,
    )
  fill(['a', 'b'], 'b', '72 more')
  // An enabled option yields false and a disabled one its text, so this shows that only the note
  // at the end can't be chosen.
  expect([...list.options].map(({ text, disabled }) => disabled && text)).toEqual([
    ...[false, false, false],
    '72 more',
  ])
  fill(['a', 'b'], 'b')
  // Taken after the note has gone, because going from 4 options to 3 rebuilds the list and
  // replaces its options.
  const option = list.options[1]
  fill(['a', 'b'], 'a')
  expect([list.value, list.options[1], list.options.length]).toEqual(['a', option, 3])
  // With no items the choice 'a' is gone: the value falls back to the placeholder and the list is
  // disabled.
  fill([], 'a')
  expect([list.value, list.disabled]).toEqual(['', true])
})
