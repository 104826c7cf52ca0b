/*
 * Checks how colour runs follow an edit of their text, with and without a hint of where it
 * happened, and how a range is coloured. Most cases are written in a shorthand that the helpers
 * expand into runs.
 */
import { expect, test } from 'vitest'
import type { NoteRun } from '#shared/show/records'
import { colorCueRange, type EditHint, editCueText } from './runs'

const COLORS: Record<string, string> = { r: '#ff0000', b: '#0000ff' }

/** "r:ab b:c :d" stands for a red "ab", a blue "c" and a plain "d"; "_" for a blank. */
const runs = (shape: string): NoteRun[] =>
  shape.split(' ').flatMap((part) => {
    const [color, text] = part.split(':') as [string, string]
    // A lone ":" has no text and yields no run, which is how an empty card is written.
    if (!text) return []
    return [{ text: text.replaceAll('_', ' '), ...(color && { color: COLORS[color]! }) }]
  })
const textOf = (list: readonly NoteRun[]) => list.map(({ text }) => text).join('')

/**
 * Without an end it is a bare caret.
 */
const at = (start: number, end = start, inputType = 'insertText'): EditHint => ({ start, end, inputType })

// Repeated letters show why the hint matters: when "aa" becomes "a", comparing the texts alone
// would always drop the second one, whichever key was pressed.
test.each<[what: string, before: string, after: string, hint?: EditHint]>([
  ['typing goes on in the colour before it', 'r:灯 b:光', 'r:灯亮 b:光', at(1)],
  ['at the very start it takes the first colour', 'r:灯 b:光', 'r:追灯 b:光', at(0)],
  ['over a selection, the colour of its first character', 'r:灯 b:光亮', 'r:灯 b:暗', at(1, 3)],
  ['a backspace takes what stands before the caret', 'r:a b:a', 'b:a', at(1, 1, 'deleteContentBackward')],
  ['a delete what stands behind it', 'r:a b:a', 'r:a', at(1, 1, 'deleteContentForward')],
  ['a word that goes takes its colour along', 'b:on r:off', 'b:on', at(5, 5, 'deleteWordBackward')],
  ['without a hint, a changed character keeps its colour', 'r:a b:b r:c', 'r:a b:x r:c'],
  ['a hint that does not fit is left aside', 'r:a b:b r:c', 'r:a b:x r:c', at(0)],
  ['an emoji that changes its second half changes whole', 'b:a r:😀 b:a', 'b:a r:😁 b:a'],
  ['the last character that goes leaves nothing', 'r:a', ':', at(1, 1, 'deleteContentBackward')],
])('%s', (_, before, after, hint) => {
  const [from, to] = [runs(before), runs(after)]
  expect(editCueText(textOf(from), textOf(to), from, hint)).toEqual(to)
})

test('runs that do not fit their text lose their colours, never a letter', () => {
  expect(editCueText('灯光', '灯光亮', runs('r:追光'))).toEqual([{ text: '灯光亮' }])
})

test('an emoji is coloured whole, and a colour is taken off again', () => {
  // The emoji fills units 1 to 3, so a range from 2 to 3 grows back to 1.
  const red = colorCueRange('a😀b', undefined, 2, 3, COLORS.r)
  expect(red).toEqual(runs(':a r:😀 :b'))
  expect(colorCueRange('a😀b', red!, 0, 4)).toEqual([{ text: 'a😀b' }])
})

test('typing goes on in a text with all the colours that a card can hold; one more is refused', () => {
  const full = Array.from({ length: 512 }, (_, at) => ({ text: 'ab', color: COLORS[at % 2 ? 'r' : 'b']! }))
  const text = textOf(full)
  // Unit 5 is the second letter of the third run; a new colour there splits that run and makes
  // 513.
  expect(colorCueRange(text, full, 5, 6, '#00ff00')).toBeNull()
  // The typed letter takes the blue of unit 4 and is joined with both halves of its run, so the
  // count stays at 512.
  const typed = editCueText(text, `${text.slice(0, 5)}x${text.slice(5)}`, full, at(5))
  expect(typed).toHaveLength(512)
  expect(typed[2]).toEqual({ text: 'axb', color: COLORS.b })
})
