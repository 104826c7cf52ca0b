import { cutText } from '../text/cut'
import { isRecord } from '../values'
import { isCardColor } from './card-fields'
import { FieldRules, inRange, isFlag, isText, oneOf, optional } from './field-rules'
import { MAX_NOTE_RUNS, type NoteRun, type TextTrack } from './records'

export const DEFAULT_NOTE_FONT_SIZE = 22
export const DEFAULT_NOTE_COLOR = '#FFF0D2'
export const DEFAULT_PROGRAM_COLOR = '#B4F0F0'

const MIN_FONT_SIZE = 14
const MAX_FONT_SIZE = 48
const MAX_NAME = 160
const FALLBACK_TITLE = { note: '提示卡', program: '节目单' } as const

const ALIGNMENTS = ['left', 'center', 'right'] as const
const FAMILIES = ['sans', 'serif', 'mono'] as const
const WEIGHTS = ['normal', 'bold'] as const

/** Titles that older versions gave by themselves: they say nothing of the card. */
const GENERIC_TITLES = new Set([
  '提示卡',
  '新提示卡',
  '节目单',
  '新节目单',
  'note card',
  'new note',
  'program sheet',
  'programme sheet',
])

/** What the content fields of any saved card may hold. */
export const CONTENT_RULES = {
  noteText: optional(isText),
  noteContentVersion: optional((value) => value === 1),
  noteTextColor: optional(isCardColor),
  noteFontSize: optional(inRange(MIN_FONT_SIZE, MAX_FONT_SIZE)),
  programName: optional((value) => isText(value) && value.length <= MAX_NAME),
  programBackground: optional(isCardColor),
  noteTextAlign: optional(oneOf(ALIGNMENTS)),
  noteFontFamily: optional(oneOf(FAMILIES)),
  noteFontWeight: optional(oneOf(WEIGHTS)),
  noteItalic: optional(isFlag),
  noteRuns: optional((runs, card) => runsCover(runs, isText(card.noteText) ? card.noteText : '')),
}

const contentRules = new FieldRules(CONTENT_RULES)

/** The card's content fields are acceptable as stored. */
export function validNoteContent(card: object): boolean {
  return contentRules.accept(card)
}

function runsCover(runs: unknown, text: string): boolean {
  if (!Array.isArray(runs) || runs.length > MAX_NOTE_RUNS) return false
  let covered = 0
  for (const run of runs) {
    if (!hasRunFieldsOnly(run) || !isText(run.text)) return false
    if (run.color !== undefined && !isCardColor(run.color)) return false
    if (!text.startsWith(run.text, covered)) return false
    covered += run.text.length
  }
  return covered === text.length
}

function hasRunFieldsOnly(run: unknown): run is Record<string, unknown> {
  return isRecord(run) && Object.keys(run).every((field) => field === 'text' || field === 'color')
}

/**
 * The runs in their normal form: none empty, neighbours of different colours, joined exactly the text.
 * Runs that don't fit the text lose their colours, never a character. A list in normal form is the answer
 * itself, so that a repaired card doesn't look edited.
 */
export function normalizeNoteRuns(text: string, runs: unknown): readonly NoteRun[] {
  const uncolored: NoteRun[] = text === '' ? [] : [{ text }]
  if (!Array.isArray(runs) || runs.length > MAX_NOTE_RUNS) return uncolored
  const kept: NoteRun[] = []
  let covered = 0
  let changed = false
  for (const run of runs) {
    if (!isRecord(run) || !isText(run.text) || !text.startsWith(run.text, covered)) return uncolored
    covered += run.text.length
    const color = isCardColor(run.color) ? run.color : undefined
    const last = kept.at(-1)
    if (run.text === '') {
      changed = true
    } else if (last !== undefined && last.color === color) {
      kept[kept.length - 1] = { ...last, text: last.text + run.text }
      changed = true
    } else {
      kept.push(color === undefined ? { text: run.text } : { text: run.text, color })
      changed ||= color !== run.color || !hasRunFieldsOnly(run)
    }
  }
  if (covered !== text.length) return uncolored
  return changed ? kept : (runs as readonly NoteRun[])
}

const firstLine = (text: string) =>
  text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .find((line) => line !== '')

/** Cards of older versions kept a title beside the text: it becomes the first line, unless it says nothing new. */
function withOldTitle(card: Partial<TextTrack>, text: string): string {
  if (card.noteContentVersion === 1 || Array.isArray(card.noteRuns)) return text
  const title = isText(card.title) ? card.title : ''
  const trimmed = title.trim()
  const known =
    trimmed === '' ||
    GENERIC_TITLES.has(trimmed.toLowerCase()) ||
    trimmed === firstLine(text) ||
    trimmed === text.trim()
  if (known) return text
  return text === '' ? title : `${title}\n${text}`
}

function pick<Choice>(choices: readonly Choice[], value: unknown, otherwise: Choice): Choice {
  return choices.find((choice) => choice === value) ?? otherwise
}

function fontSize(size: unknown): number {
  if (typeof size !== 'number' || !Number.isFinite(size)) return DEFAULT_NOTE_FONT_SIZE
  return Math.min(MAX_FONT_SIZE, Math.max(MIN_FONT_SIZE, Math.round(size)))
}

function programFields(card: Partial<TextTrack>, derivedTitle: string) {
  const named = isText(card.programName)
  const programName = named ? cutText(card.programName, MAX_NAME) : derivedTitle
  // Sheets of older versions had no name and took their paper from the card's colour.
  const paper = isCardColor(card.programBackground)
    ? card.programBackground
    : !named && isCardColor(card.cardColor)
      ? card.cardColor
      : undefined
  return {
    title: programName.trim() || FALLBACK_TITLE.program,
    programName,
    programBackground: paper,
  }
}

/** The content fields of a text card in their normal form; no character of its text is ever lost. */
export function normalizeNoteContent(card: Partial<TextTrack>) {
  const noteText = withOldTitle(card, isText(card.noteText) ? card.noteText : '')
  const isProgram = card.kind === 'program'
  const title = cutText(firstLine(noteText) ?? FALLBACK_TITLE[isProgram ? 'program' : 'note'], MAX_NAME)
  return {
    noteText,
    noteRuns: normalizeNoteRuns(noteText, card.noteRuns),
    noteContentVersion: 1 as const,
    title,
    noteFontSize: fontSize(card.noteFontSize),
    noteTextColor: isCardColor(card.noteTextColor) ? card.noteTextColor : undefined,
    ...(isProgram && programFields(card, title)),
    noteTextAlign: pick(ALIGNMENTS, card.noteTextAlign, 'left'),
    noteFontFamily: pick(FAMILIES, card.noteFontFamily, 'sans'),
    noteFontWeight: pick(WEIGHTS, card.noteFontWeight, 'normal'),
    noteItalic: card.noteItalic === true,
  }
}
