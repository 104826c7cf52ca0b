/*
 * Extends the shared card fields with those of notes and programs, for judging, reading and taking
 * over. Most of them come from `own`, which fills in a usual value when reading and turns null
 * into undefined when taking. Runs and program fields can't be judged alone: their rules also look
 * at the text or the kind in the same received card.
 */
import {
  isProgramTrack,
  MAX_NOTE_RUNS,
  type NoteRun,
  type ProgramTrack,
  type TextFields,
  type TextTrack,
} from '../../show/records'
import { DEFAULT_NOTE_FONT_SIZE } from '../../show/text-content'
import { isRecord } from '../../values'
import { hasExactKeys } from '../exact-keys'
import { COMMON_FIELDS } from './common-fields'
import { only, type Received, type SyncFields } from './fields'
import type { SyncTextCard } from './records'
import { flag, hexColor, number, oneOf, orNull, type Rule, text } from './rules'

const MAX_NOTE = 262_144

/** Of whichever kind of text card. */
type TextPatch = Partial<Omit<ProgramTrack, 'kind'>> & { readonly kind?: TextTrack['kind'] }

/** With its usual value where the card has none; null stands for none. */
const own = <Name extends keyof TextFields, Value>(name: Name, accepts: Rule<Value>, usual: Value) => ({
  accepts,
  // Only null and undefined give way to the usual value; an empty text or false is kept.
  read: (card: { readonly [Key in Name]?: Value | undefined }): Value => card[name] ?? usual,
  // Null becomes undefined, so the patch clears what the card had.
  take: (value: Value) => only(name, value ?? undefined),
})

/**
 * The rule applies to programs; on any other kind the value has to be null. The kind is read from
 * the card as it came, and its own field rule judges it separately.
 */
const ofProgram =
  <Value>(rule: Rule<Value>) =>
  (value: unknown, { card }: Received): value is Value | null =>
    card.kind === 'program' ? rule(value) : value === null

/** The runs of a card, joined, are its text. */
const areRuns = (value: unknown, { card: { noteText } }: Received): value is NoteRun[] => {
  // `noteText` may still be anything here, since fields are judged one by one.
  if (!Array.isArray(value) || value.length > MAX_NOTE_RUNS || typeof noteText !== 'string') return false
  let covered = 0
  for (const run of value as unknown[]) {
    if (!isRecord(run) || !hasExactKeys(run, ['text'], ['color'])) return false
    // Each run must continue the text where the last one ended. For `Light`, the runs `Li` and
    // `ght` move `covered` to 2 and then to 5.
    if (typeof run.text !== 'string' || !noteText.startsWith(run.text, covered)) return false
    if ('color' in run && !hexColor(run.color)) return false
    covered += run.text.length
  }
  // Refuses runs that stop before the end of the text. An empty list fits only an empty text.
  return covered === noteText.length
}

/** Of a text card everything comes from the host. */
export const TEXT_FIELDS: SyncFields<SyncTextCard, TextTrack, TextPatch> = {
  ...COMMON_FIELDS,
  kind: {
    accepts: oneOf(['note', 'program']),
    read: ({ kind }) => kind,
    take: (kind) => ({ kind }),
  },
  noteText: own('noteText', text(MAX_NOTE), ''),
  noteRuns: {
    accepts: areRuns,
    // The colour key is left out when there is no colour, because `areRuns` refuses a key without
    // a valid one. A card without runs sends its text as a single run, or an empty list if it has
    // no text.
    read: ({ noteText, noteRuns }) =>
      noteRuns?.map(({ text, color }) => (color ? { text, color } : { text })) ??
      (noteText ? [{ text: noteText }] : []),
    take: (noteRuns) => ({ noteRuns }),
  },
  noteFontSize: own('noteFontSize', number(14, 48), DEFAULT_NOTE_FONT_SIZE),
  noteTextColor: own('noteTextColor', orNull(hexColor), null),
  noteTextAlign: own('noteTextAlign', oneOf(['left', 'center', 'right']), 'left'),
  noteFontFamily: own('noteFontFamily', oneOf(['sans', 'serif', 'mono']), 'sans'),
  noteFontWeight: own('noteFontWeight', oneOf(['normal', 'bold']), 'normal'),
  noteItalic: own('noteItalic', flag, false),
  programName: {
    accepts: ofProgram(orNull(text(160))),
    // A program without a name goes by its title, and failing that by an empty text, since null is
    // what a note sends.
    read: (card) => (isProgramTrack(card) ? card.programName || card.title || '' : null),
    take: (value) => ({ programName: value ?? undefined }),
  },
  programBackground: {
    accepts: ofProgram(orNull(hexColor)),
    // Notes and programs without a background both end up as null, not as false or undefined.
    read: (card) => (isProgramTrack(card) && card.programBackground) || null,
    take: (value) => ({ programBackground: value ?? undefined }),
  },
}
