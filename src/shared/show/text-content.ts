import type { NoteRun, TextTrack } from './records'

export const DEFAULT_NOTE_FONT_SIZE = 22
export const DEFAULT_NOTE_COLOR = '#FFF0D2'
export const DEFAULT_PROGRAM_COLOR = '#B4F0F0'

export declare function normalizeNoteRuns(text: string, runs: unknown): readonly NoteRun[]
export declare function validNoteContent(card: object): boolean
export declare function normalizeNoteContent(card: Partial<TextTrack>): Partial<TextTrack>
