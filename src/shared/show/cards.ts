import type { Category, TextTrack, Track } from './records'

/** A text card about to be made: the normaliser fills in the rest. */
export type TextTrackDraft = Pick<TextTrack, 'id' | 'kind' | 'categoryId' | 'color'> & Partial<TextTrack>

export declare function normalizeNoteTrack<Card extends Track | TextTrackDraft>(card: Card): Track
export declare function normalizeStandbyTarget(track: Track, categories: readonly Category[]): Track
export declare function normalizeStandbyTargetIds(track: Track, rooms: ReadonlySet<string>): Track
export declare function makeId(prefix: string): string
export declare function cueStart(track: Pick<Track, 'duration' | 'cueIn'>): number
export declare function cueEnd(track: Pick<Track, 'duration' | 'cueIn' | 'cueOut'>): number
/** The name that lists show: the trimmed note, else the title. */
export declare function cueLabel(track: Pick<Track, 'note' | 'title'>): string
