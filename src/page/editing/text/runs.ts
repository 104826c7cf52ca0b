import { MAX_NOTE_RUNS, type NoteRun, type TextFields } from '#shared/show/records'
import { normalizeNoteRuns } from '#shared/show/text-content'
import { clamp } from '#shared/values'
import { validColor } from './cue-style'

/** UTF-16 units that a text card holds. */
export const MAX_CUE_TEXT = 20000

/** Positions count UTF-16 units, and no range here begins or ends inside a character. */
export interface TextRange {
  readonly start: number
  readonly end: number
}

/** What is known of an edit before it happens. */
export interface EditHint extends TextRange {
  /** The platform's name for this kind of input, such as "deleteContentBackward". */
  readonly inputType?: string | undefined
}

type TextCard = Pick<TextFields, 'noteText' | 'noteRuns'>

export const cueText = (card: TextCard): string => card.noteText ?? ''

export const cueTextRuns = (card: TextCard): readonly NoteRun[] =>
  normalizeNoteRuns(cueText(card), card.noteRuns)

const halvesCharacter = (text: string, at: number) =>
  /^[\ud800-\udbff][\udc00-\udfff]$/.test(text.slice(at - 1, at + 1))

/** The range inside the text, grown to whole characters. */
export function safeRange(text: string, start: number, end: number): TextRange {
  const from = clamp(Math.floor(start), 0, text.length)
  const to = clamp(Math.floor(end), from, text.length)
  return {
    start: halvesCharacter(text, from) ? from - 1 : from,
    end: halvesCharacter(text, to) ? to + 1 : to,
  }
}

/** The part of the runs that covers the range. */
export function sliceRuns(runs: readonly NoteRun[], start: number, end: number): NoteRun[] {
  const slice: NoteRun[] = []
  let at = 0
  for (const run of runs) {
    if (at >= end) break
    const text = run.text.slice(Math.max(0, start - at), end - at)
    if (text !== '') slice.push({ ...run, text })
    at += run.text.length
  }
  return slice
}

/** Joins neighbours of one colour and drops what is empty. */
export function compact(runs: readonly NoteRun[]): NoteRun[] {
  const joined: NoteRun[] = []
  for (const { text, color: given } of runs) {
    if (text === '') continue
    const color = validColor(given)
    const last = joined.at(-1)
    if (last && last.color === color) joined[joined.length - 1] = { ...last, text: last.text + text }
    else joined.push(color === undefined ? { text } : { text, color })
  }
  return joined
}

/** The colour of a text that takes the place of the range: that of its first character, or of the one before a caret. */
function inheritedColor(runs: readonly NoteRun[], start: number, end: number): string | undefined {
  const at = start < end ? start : Math.max(0, start - 1)
  return sliceRuns(runs, at, at + 1)[0]?.color
}

/** The runs with another text in the place of the range. */
function replaceRange(runs: readonly NoteRun[], { start, end }: TextRange, inserted: NoteRun): NoteRun[] {
  return compact([...sliceRuns(runs, 0, start), inserted, ...sliceRuns(runs, end, Number.POSITIVE_INFINITY)])
}

/**
 * The runs of a text after an edit: what came in takes the colour of its place. The hint says where the edit was;
 * without one, or when it doesn't fit, the two texts are compared.
 */
export function editCueText(
  previous: string,
  next: string,
  previousRuns: readonly NoteRun[] | undefined,
  hint?: EditHint,
): readonly NoteRun[] {
  const runs = normalizeNoteRuns(previous, previousRuns)
  const range = (hint && hintedRange(previous, next, hint)) ?? changedRange(previous, next)
  const text = next.slice(range.start, next.length - (previous.length - range.end))
  return replaceRange(runs, range, { text, color: inheritedColor(runs, range.start, range.end) })
}

function hintedRange(previous: string, next: string, hint: EditHint): TextRange | undefined {
  let { start, end } = safeRange(previous, hint.start, hint.end)
  const removed = previous.length - next.length
  // With a mere caret, the selection doesn't tell what a deletion took.
  if (start === end && removed > 0 && hint.inputType?.startsWith('delete')) {
    if (hint.inputType.endsWith('Backward')) ({ start, end } = safeRange(previous, start - removed, end))
    if (hint.inputType.endsWith('Forward')) ({ start, end } = safeRange(previous, start, end + removed))
  }
  const fits =
    next.length >= start + previous.length - end &&
    next.startsWith(previous.slice(0, start)) &&
    next.endsWith(previous.slice(end))
  return fits ? { start, end } : undefined
}

function changedRange(previous: string, next: string): TextRange {
  const shorter = Math.min(previous.length, next.length)
  let start = 0
  while (start < shorter && previous[start] === next[start]) start += 1
  if (halvesCharacter(previous, start) || halvesCharacter(next, start)) start -= 1
  let kept = 0
  while (kept < shorter - start && previous.at(-1 - kept) === next.at(-1 - kept)) kept += 1
  if (halvesCharacter(previous, previous.length - kept) || halvesCharacter(next, next.length - kept)) {
    kept -= 1
  }
  return { start, end: previous.length - kept }
}

/** The runs with the range in one colour, or in the card's ink; null when that were more runs than a card can hold. */
export function colorCueRange(
  text: string,
  runs: readonly NoteRun[] | undefined,
  start: number,
  end: number,
  color?: string,
): readonly NoteRun[] | null {
  const range = safeRange(text, start, end)
  const colored = replaceRange(normalizeNoteRuns(text, runs), range, {
    text: text.slice(range.start, range.end),
    color,
  })
  return colored.length > MAX_NOTE_RUNS ? null : colored
}
