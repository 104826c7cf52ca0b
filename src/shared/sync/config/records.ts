import type { Phrase } from '#shared/editing/quick-phrases'
import type { ChannelMode, NoteRun, SortMode, TextFields } from '#shared/show/records'
import type { SyncCueData } from '../cue-data'

/**
 * The settings of a show as a host sends them. Cards and categories go by their place in the lists: each
 * computer has identifiers and files of its own.
 */
export interface SyncConfig {
  readonly version: 1
  readonly name: string
  readonly sortMode: SortMode
  readonly categories: readonly SyncCategory[]
  /** All music in scope order, then all text cards in the order of the show. */
  readonly tracks: readonly SyncCard[]
  readonly sequenceScopes?: readonly SyncSequenceScope[]
  readonly cueQuickPhrases?: { readonly version: 1; readonly phrases: readonly Phrase[] }
  readonly showData?: SyncShowData
}

export interface SyncCategory {
  readonly name: string
  readonly color: string
  readonly isStandby: boolean
}

export interface SyncSequenceScope {
  /** Null: all music. */
  readonly category: number | null
  /** Null: the whole view. */
  readonly tracks: readonly number[] | null
}

/** Its presence also says that a card may be in no category. */
export interface SyncShowData {
  readonly version: 1
  /** The subset of the primary sequential view; null: all of it. */
  readonly sequentialTracks: readonly number[] | null
}

/** What music and text cards have alike. */
export interface SyncCardBase {
  /** The card's place in the host's own list. */
  readonly order: number
  readonly importedAt: number | null
  /** -1: in none. */
  readonly category: number
  readonly title: string
  readonly color: string
  readonly cardColor: string | null
  readonly note: string | null
  readonly slot: number | null
  readonly allSlot?: number
}

export interface SyncAudioCard extends SyncCardBase {
  readonly kind: 'audio'
  readonly cueIn: number
  /** Null: the end of the file, which may differ by some samples between copies. */
  readonly cueOut: number | null
  readonly fadeIn: number
  readonly fadeOut: number
  readonly volumeRatio: number
  readonly solo: boolean
  readonly loop: boolean
  readonly jumpToStandby: boolean
  readonly preservePitch: boolean
  readonly playbackRate: number
  readonly pitchSemitones: number
  readonly quickPlayKey: string | null
  /** The loudness was measured on the file that the card plays. */
  readonly loudnessCurrent: boolean
  readonly loudnessGainDb: number | null
  readonly loudnessLufs: number | null
  readonly loudnessTruePeakDb: number | null
  readonly loudnessTargetLufs: number | null
  readonly loudnessAnalysisStatus: 'measured' | 'silent' | 'error' | null
  readonly loudnessAnalysisError: string | null
  readonly loudnessMeasuredAt: number | null
  readonly channelMode?: ChannelMode
  readonly standbyCategory?: number
  readonly tagLabel?: string | null
  readonly tagColor?: string | null
  readonly noteFontScale?: number | null
  readonly tagFontScale?: number | null
  readonly cueData?: SyncCueData
}

type Style<Name extends keyof TextFields> = NonNullable<TextFields[Name]>

export interface SyncTextCard extends SyncCardBase {
  readonly kind: 'note' | 'program'
  readonly noteText: string
  readonly noteRuns: readonly NoteRun[]
  readonly noteFontSize: number
  readonly noteTextColor: string | null
  readonly noteTextAlign: Style<'noteTextAlign'>
  readonly noteFontFamily: Style<'noteFontFamily'>
  readonly noteFontWeight: Style<'noteFontWeight'>
  readonly noteItalic: boolean
  /** Both null on a note. */
  readonly programName: string | null
  readonly programBackground: string | null
}

export type SyncCard = SyncAudioCard | SyncTextCard
