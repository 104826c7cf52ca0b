/*
 * Checks how the colours of a card become the style variables for paper and ink, first for a card
 * and then for a document view, where the kind picks the field that gives the paper.
 */
import { expect, test } from 'vitest'
import { cueCardStyle, cueDocumentStyle } from './cue-style'

// A chosen ink wins over the one that suits the paper. Without a choice, white paper gets the dark
// ink and black paper the light one; with neither colour the ink stays undefined.
test.each([
  ['#FFFFFF', undefined, '#20392F'],
  ['#000000', undefined, '#F5F7F1'],
  ['#000000', '#aabbcc', '#aabbcc'],
  [undefined, undefined, undefined],
])('on the paper %s, with the ink %s, stands %s', (cardColor, noteTextColor, ink) => {
  expect(cueCardStyle({ cardColor, noteTextColor })).toMatchObject({
    '--cue-paper': cardColor,
    '--cue-ink': ink,
  })
})

test('as a document, a programme sheet lies on its own paper and never on the colour of its card', () => {
  const colors = { cardColor: '#111111', programBackground: '#222222' }
  const paper = (kind: 'note' | 'program', card: object = colors) => cueDocumentStyle({ ...card, kind })
  expect(paper('program')).toMatchObject({ '--cue-paper': '#222222' })
  // The sheet's own field replaces cardColor even when it is missing, so the paper becomes
  // undefined and not #111111.
  expect(paper('program', { cardColor: '#111111' })).toMatchObject({ '--cue-paper': undefined })
  expect(paper('note')).toMatchObject({ '--cue-paper': '#111111' })
})
