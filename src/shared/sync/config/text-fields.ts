import { isProgramTrack, MAX_NOTE_RUNS, type TextTrack } from '../../show/records'
import { DEFAULT_NOTE_FONT_SIZE } from '../../show/text-content'
import { isRecord } from '../../values'
import { hasExactKeys } from '../exact-keys'
import { COMMON_FIELDS } from './common-fields'
import type { SyncField, SyncFields } from './fields'
import type { SyncTextCard } from './records'
import { type Accepts, flag, hexColor, number, oneOf, orNull, text } from './rules'

const MAX_NOTE = 262_144

type TextField<Name extends keyof SyncTextCard> = SyncField<SyncTextCard, Name, TextTrack>
type Same = keyof SyncTextCard & keyof TextTrack

/** With its usual value where the card has none; null stands for none. */
const own = <Name extends Same>(name: Name, accepts: Accepts, usual: SyncTextCard[Name]) =>
  ({
    accepts,
    read: (card: TextTrack) => card[name] ?? usual,
    take: (value: unknown) => ({ [name]: value ?? undefined }),
  }) as unknown as TextField<Name>

const ofProgram =
  (accepts: Accepts): Accepts =>
  (value, received) =>
    received.card.kind === 'program' ? accepts(value, received) : value === null

/** The runs of a card, joined, are its text. */
const runs: Accepts = (value, { card: { noteText } }) => {
  if (!Array.isArray(value) || value.length > MAX_NOTE_RUNS || typeof noteText !== 'string') return false
  let covered = 0
  for (const run of value as unknown[]) {
    if (!isRecord(run) || !hasExactKeys(run, ['text'], ['color'])) return false
    if (typeof run.text !== 'string' || !noteText.startsWith(run.text, covered)) return false
    if ('color' in run && !hexColor(run.color, undefined as never)) return false
    covered += run.text.length
  }
  return covered === noteText.length
}

/** Of a text card everything comes from the host. */
export const TEXT_FIELDS: SyncFields<SyncTextCard, TextTrack> = {
  ...(COMMON_FIELDS as unknown as SyncFields<SyncTextCard, TextTrack>),
  kind: {
    accepts: oneOf(['note', 'program']),
    read: ({ kind }) => kind,
    take: (kind) => ({ kind }) as never,
  },
  noteText: own('noteText', text(MAX_NOTE), ''),
  noteRuns: {
    accepts: runs,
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
    read: (card) => (isProgramTrack(card) ? card.programName || card.title || '' : null),
    take: (value) => ({ programName: value ?? undefined }) as never,
  },
  programBackground: {
    accepts: ofProgram(orNull(hexColor)),
    read: (card) => (isProgramTrack(card) && card.programBackground) || null,
    take: (value) => ({ programBackground: value ?? undefined }) as never,
  },
}
