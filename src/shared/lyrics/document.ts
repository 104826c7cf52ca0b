import type { LyricsDocument } from './records'

export declare function normalizeLyrics(value: unknown): LyricsDocument | undefined
