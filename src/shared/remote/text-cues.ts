/*
 * Reduces cards of any shape to the text cards phones can show, and counts what was lost on the
 * way. `cleanTextCues` works in list order with one shared allowance of text, so earlier cards are
 * served first.
 */
import { isCardColor } from '../show/card-fields'
import { normalizeNoteRuns } from '../show/text-content'
import { isRecord } from '../values'
import { idOf, listOf, numberOf, textOf } from './fields'
import type { LeftOut, PhoneTextCue } from './records'

export const MAX_TEXT_CUES = 128
const MAX_CUE_NAME = 160
export const MAX_CUE_TEXT = 20_000
/** All texts of a list together. */
const MAX_LIST_TEXT = 200_000

const oneOf = <const Choice extends string>(value: unknown, ...choices: Choice[]): Choice | undefined =>
  choices.find((choice) => choice === value)

/** The text cards of a list as phones get them: plain data of bounded size, each identifier once. */
export function cleanTextCues(value: unknown): PhoneTextCue[] {
  const cues: PhoneTextCue[] = []
  const known = new Set<string>()
  let room = MAX_LIST_TEXT
  for (const entry of listOf(value, MAX_TEXT_CUES)) {
    if (!isRecord(entry)) continue
    const kind = oneOf(entry.kind, 'note', 'program')
    const id = idOf(entry.id)
    // Once the allowance is used up, even a card without text is dropped.
    if (!kind || id === '' || known.has(id) || room === 0) continue
    // With 190,000 units used, a text of 20,000 is cut to the 10,000 that remain.
    const text = textOf(entry.text, Math.min(MAX_CUE_TEXT, room))
    known.add(id)
    room -= text.length
    cues.push({ id, kind, name: textOf(entry.name, MAX_CUE_NAME), text, ...lookOf(entry, kind, text) })
  }
  return cues
}

/** What of a list doesn't reach phones. */
export function leftOutOf(value: unknown, cues: readonly PhoneTextCue[]): LeftOut | undefined {
  // Read without a limit, so that cards beyond the first 128 count as left out too. Entries that
  // are no records don't count.
  const given = listOf(value, Number.POSITIVE_INFINITY).filter(isRecord)
  const isProgram = ({ kind }: { readonly kind?: unknown }) => kind === 'program'
  const programs = given.filter(isProgram).length - cues.filter(isProgram).length
  return given.length > cues.length ? { cues: given.length - cues.length, programs } : undefined
}

function lookOf(entry: Record<string, unknown>, kind: PhoneTextCue['kind'], text: string) {
  const { textColor, cardColor, backgroundColor, italic } = entry
  const textAlign = oneOf(entry.textAlign, 'left', 'center', 'right')
  const fontFamily = oneOf(entry.fontFamily, 'sans', 'serif', 'mono')
  const fontWeight = oneOf(entry.fontWeight, 'normal', 'bold')
  // The runs are fitted to the text after its cut, so they can't spell more than phones get. Runs
  // and font size are always there; an invalid colour, alignment or font is left out, so no
  // default is set for it here.
  return {
    runs: normalizeNoteRuns(text, entry.runs),
    ...(kind === 'program' && entry.documentStyleVersion === 1 && { documentStyleVersion: 1 as const }),
    fontSize: Math.round(numberOf(entry.fontSize, 14, 48, 22)),
    ...(isCardColor(textColor) && { textColor }),
    ...(isCardColor(cardColor) && { cardColor }),
    ...(isCardColor(backgroundColor) && { backgroundColor }),
    ...(textAlign && { textAlign }),
    ...(fontFamily && { fontFamily }),
    ...(fontWeight && { fontWeight }),
    ...(typeof italic === 'boolean' && { italic }),
  }
}
