import { isCardColor } from '../show/card-fields'
import type { NoteRun, TextFields, Track } from '../show/records'
import { normalizeNoteContent } from '../show/text-content'

/** A note or programme sheet as displays and phones get it: its look, and nothing of files or shows. */
export interface RemoteTextCue {
  readonly id: string
  readonly kind: 'note' | 'program'
  readonly name: string
  readonly text: string
  /** Joined, they are exactly the text. */
  readonly runs: readonly NoteRun[]
  readonly fontSize: number
  readonly documentStyleVersion: 1
  readonly textAlign: NonNullable<TextFields['noteTextAlign']>
  readonly fontFamily: NonNullable<TextFields['noteFontFamily']>
  readonly fontWeight: NonNullable<TextFields['noteFontWeight']>
  readonly italic: boolean
  /** A programme's paper. */
  readonly backgroundColor?: string
  readonly textColor?: string
  readonly cardColor?: string
}

/** The text cards among these, in their order. */
export function remoteTextCues(cards: readonly Track[]): RemoteTextCue[] {
  return cards.flatMap((card) => {
    if (card.kind !== 'note' && card.kind !== 'program') return []
    const content = normalizeNoteContent(card)
    const paper = card.programBackground
    return {
      id: card.id,
      kind: card.kind,
      name: content.title,
      text: content.noteText,
      runs: content.noteRuns,
      fontSize: content.noteFontSize,
      documentStyleVersion: 1 as const,
      textAlign: content.noteTextAlign,
      fontFamily: content.noteFontFamily,
      fontWeight: content.noteFontWeight,
      italic: content.noteItalic,
      ...(isCardColor(paper) && { backgroundColor: paper }),
      ...(content.noteTextColor && { textColor: content.noteTextColor }),
      ...(isCardColor(card.cardColor) && { cardColor: card.cardColor }),
    }
  })
}
