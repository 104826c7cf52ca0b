/*
 * Drives the text document of one card without a view or a real field. A small host holds the
 * card, merges the patches into it and hands the new card back through follow, so that a test runs
 * the full round from keystroke to card. Changes from elsewhere go straight to the card and skip
 * onUpdate; the list of patches therefore shows what the editor itself has written.
 */
import { expect, test } from 'vitest'
import type { TextTrack } from '#shared/show/records'
import { note } from '#shared/testing/cards'
import { type CueHost, createCueDocument, type TextPatch } from './document'

const RED = '#ff0000'
const BLUE = '#0000ff'

/** A card that is written as in the inspector: each patch reaches it, and the editor hears of it. */
function open(noteText: string, fields: Partial<TextTrack> = {}) {
  const patches: TextPatch[] = []
  let track = note('note', { noteText, noteRuns: [{ text: noteText }], ...fields })
  let disabled = false
  const host = (): CueHost => ({
    track,
    disabled,
    onUpdate(patch) {
      patches.push(patch)
      // This calls follow while the document is still inside its own change. The document sets its
      // state before it sends the patch, so it finds its own content on the card and adds no
      // second step to the history.
      change(patch)
    },
  })
  const cue = createCueDocument(host())
  const change = (patch: TextPatch) => {
    track = { ...track, ...patch } as TextTrack
    cue.follow(host())
  }
  const select = (start: number, end = start) => cue.select(start, end)
  /** Puts a text in the place of the selection, as the field does. */
  const type = (typed: string, inputType = 'insertText') => {
    const { text, selection } = cue.state.get()
    // A document that was never selected in has a null selection; typing then goes to the start.
    const { start, end } = selection ?? { start: 0, end: 0 }
    // The hint must come before the write, as beforeinput comes before input: write takes from it
    // the replaced range for the colours and the input type for grouping the undo steps.
    cue.expect({ start, end, inputType })
    const caret = start + typed.length
    cue.write(text.slice(0, start) + typed + text.slice(end), { start: caret, end: caret })
  }
  return {
    ...cue,
    patches,
    select,
    type,
    /** From elsewhere: a phone, or another computer. */
    change,
    lock() {
      disabled = true
      cue.follow(host())
    },
    card: () => track,
    text: () => cue.state.get().text,
  }
}

test('every keystroke changes the card; undo takes a stretch of typing back, and redo brings it again', () => {
  const cue = open('灯')
  cue.select(1)
  for (const letter of '光就绪') cue.type(letter)
  // The line break opens a new stretch and the next letter joins it, so five writes make two
  // steps: 光就绪, then the break with 好.
  cue.type('\n', 'insertLineBreak')
  cue.type('好')
  expect(cue.card().noteText).toBe('灯光就绪\n好')
  cue.undo()
  expect(cue.card().noteText).toBe('灯光就绪')
  cue.undo()
  expect(cue.card().noteText).toBe('灯')
  cue.redo()
  cue.redo()
  expect(cue.card().noteText).toBe('灯光就绪\n好')
  expect(cue.state.get().placed).toEqual({ start: 6, end: 6 })
})

test('a slip over everything is taken back with its colours and its selection', () => {
  const runs = [
    { text: '红', color: RED },
    { text: '蓝', color: BLUE },
  ]
  const cue = open('红蓝', { noteRuns: runs })
  cue.select(0, 2)
  cue.type('x')
  // The new letter takes the colour at the start of what it replaces, here red.
  expect(cue.card().noteRuns).toEqual([{ text: 'x', color: RED }])
  cue.undo()
  expect(cue.card()).toMatchObject({ noteText: '红蓝', noteRuns: runs })
  // The history holds the state from before the write, selection included, so the range 0 to 2
  // comes back with the text.
  expect(cue.state.get().placed).toEqual({ start: 0, end: 2 })
})

test('a colour goes to the selection, or with nothing selected to the whole card', () => {
  const cue = open('灯光准备')
  cue.select(0, 2)
  cue.color(RED)
  expect(cue.card().noteRuns).toEqual([{ text: '灯光', color: RED }, { text: '准备' }])
  expect(cue.card().noteTextColor).toBeUndefined()
  // A bare caret counts as nothing selected: the colour becomes the ink of the card, and the runs
  // melt into one without a colour, which drops the red.
  cue.select(1)
  cue.color(BLUE)
  expect(cue.card()).toMatchObject({ noteTextColor: BLUE, noteRuns: [{ text: '灯光准备' }] })
  cue.undo()
  expect(cue.card().noteTextColor).toBeUndefined()
  expect(cue.card().noteRuns?.[0]).toEqual({ text: '灯光', color: RED })
})

test('a colour that is still being chosen is one step with those on the way to it', () => {
  const cue = open('灯光')
  cue.select(0, 2)
  cue.color(RED)
  // Both choices carry the same key, made of the range 0 to 2, and so share one step. The finished
  // red before them has no key and stays a step of its own.
  cue.color('#111111', true)
  cue.color('#222222', true)
  cue.undo()
  expect(cue.card().noteRuns).toEqual([{ text: '灯光', color: RED }])
})

test('syllables that an input method has not finished never reach the card, and its text counts once', () => {
  const cue = open('红', { noteRuns: [{ text: '红', color: RED }] })
  const caret = (at: number) => ({ start: at, end: at })
  cue.beginComposition(caret(1))
  cue.write('红d', caret(2))
  cue.write('红deng', caret(5))
  // The composing range grows with the text: it began empty at 1, and the text went from 1 to 5
  // characters, so it ends at 1 + 5 - 1 = 5.
  expect(cue.state.get()).toMatchObject({
    runs: [{ text: '红deng', color: RED }],
    composing: { start: 1, end: 5 },
  })
  // During a composition the phrase is refused, and the card from the phone is kept by follow but
  // not yet taken into the text.
  cue.insertPhrase('准备', { kind: 'action' })
  cue.change({ noteText: '从手机写来', noteRuns: [{ text: '从手机写来' }] })
  expect(cue.patches).toEqual([])
  cue.write('红灯', caret(2))
  cue.endComposition('红灯', caret(2))
  // A repeated write after the end brings the text that already stands there and returns early;
  // otherwise it would make a second patch.
  cue.write('红灯', caret(2))
  expect(cue.patches).toHaveLength(1)
  expect(cue.card().noteText).toBe('红灯')
})

test('a composition that was given up leaves the card to what a phone wrote meanwhile', () => {
  const cue = open('旧')
  cue.beginComposition({ start: 1, end: 1 })
  cue.write('旧d', { start: 2, end: 2 })
  cue.change({ noteText: '新', noteRuns: [{ text: '新' }] })
  // The text equals the one from before the composition, so nothing is sent. The document then
  // adopts the card that follow had stored meanwhile.
  cue.endComposition('旧', { start: 1, end: 1 })
  expect([cue.text(), cue.card().noteText, cue.patches.length]).toEqual(['新', '新', 0])
})

test('what is written elsewhere shows at once, and can be taken back like everything else', () => {
  const cue = open('旧的内容')
  cue.select(4)
  cue.change({ noteText: '新', noteRuns: [{ text: '新' }] })
  // The caret stood at 4, but the new text has one character, so the selection is cut back to 1.
  expect(cue.state.get()).toMatchObject({ text: '新', selection: { start: 1, end: 1 } })
  // Adopting a foreign text remembers the former state first, which is why undo can write the old
  // text back to the card.
  cue.undo()
  expect(cue.card().noteText).toBe('旧的内容')
})

// The columns are the name, the text, the caret, the place and the result. In the last row offset
// 5 lies right behind 上场, where a blank already follows, so no second one is added.
test.each<[string, string, number | null, Parameters<ReturnType<typeof open>['insertPhrase']>[1], string]>([
  ['people begin a line of their own', '准备', 2, { kind: 'resource' }, '准备\n【灯光】 '],
  ['also behind blanks', '准备\n  ', 5, { kind: 'resource' }, '准备\n  【灯光】 '],
  ['without a caret, at the end', '准备', null, { kind: 'action' }, '准备 【灯光】 '],
  ['at the caret, without a blank before it', '准备', 1, { kind: 'action' }, '准【灯光】 备'],
  ['dropped, exactly there', '准备\n上场 x', 4, { at: 5 }, '准备\n上场【灯光】 x'],
])('a phrase finds its room: %s', (_, text, caret, place, result) => {
  const cue = open(text)
  // With null the selection stays unset, which insertPhrase treats differently from a caret: the
  // phrase goes to the end, and an action gets a blank before it.
  if (caret !== null) cue.select(caret)
  cue.insertPhrase('【灯光】', place)
  expect(cue.card().noteText).toBe(result)
})

test('a text fills its card to the last character, and no further', () => {
  const cue = open('x'.repeat(19998))
  // The phrase brings a blank behind it, so 19998 + 2 gives exactly the 20000 that still pass.
  cue.insertPhrase('好', { at: 19998 })
  expect(cue.text()).toHaveLength(20000)
  cue.select(3, 5)
  // Replacing two characters by at least four would pass the limit. The text stays as it was, but
  // the old selection is placed anew so that the field gets the focus back.
  cue.insertPhrase('【灯光】', { kind: 'resource' })
  expect(cue.text()).toHaveLength(20000)
  expect(cue.state.get()).toMatchObject({
    message: '提示内容已达到长度上限，请先删减一些文字。',
    placed: { start: 3, end: 5 },
  })
})

test('a pasted text has line breaks as the field counts them, and the colour of its place', () => {
  const cue = open('红', { noteRuns: [{ text: '红', color: RED }] })
  // The breaks are converted before the insertion, so the caret is counted in the new text: five
  // characters behind position 1, not six.
  cue.paste('a\r\nb\rc', { start: 1, end: 1 })
  expect(cue.card().noteRuns).toEqual([{ text: '红a\nb\nc', color: RED }])
})

test('old line breaks are counted as the field does, even when two colours share one', () => {
  const runs = [
    { text: 'a\r', color: RED },
    { text: '\nb\rc', color: BLUE },
  ]
  const cue = open('a\r\nb\rc', { noteRuns: runs })
  expect(cue.state.get().runs).toEqual([
    { text: 'a', color: RED },
    { text: '\nb\nc', color: BLUE },
  ])
  // Opening a card mends the breaks in the state alone; the card keeps its old text until an edit.
  expect(cue.patches).toEqual([])
})

test('under the lock nothing is written, and what was typed too late gives way to the card', () => {
  const cue = open('灯光')
  cue.lock()
  // The lock is checked again in write, since a keystroke can arrive after the card was locked.
  cue.type('x')
  cue.color(RED)
  cue.insertPhrase('准备', { kind: 'action' })
  cue.undo()
  expect(cue.patches).toEqual([])
  expect(cue.text()).toBe('灯光')
})

test('what comes from the clipboard when another card is shown is written into none', () => {
  const cue = open('灯光')
  // Leaving swaps the host for a disabled copy, so a paste that was waiting for the clipboard
  // finds the document frozen. This holds until follow brings another host.
  cue.leave()
  cue.paste('x', { start: 0, end: 0 })
  expect(cue.patches).toEqual([])
})
