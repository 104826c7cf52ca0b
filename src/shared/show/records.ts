import type { ShortcutMap } from '../keyboard/shortcuts'
import type { TrackLyrics } from '../lyrics/records'
import type { WaveformDetail } from '../media/waveform-detail'

/** Highest cell of a category grid and of the all-music grid. */
export const MAX_CATEGORY_TRACK_SLOT = 20000
export const MAX_NOTE_RUNS = 512
export const MAX_WAVEFORM_MARKERS = 512
/** Marker links of one card. */
export const MAX_MARKER_LINKS = 512
/** Marker links of one show. */
export const MAX_PROJECT_MARKER_LINKS = 8192

export const SORT_MODES = [
  'manual',
  'name-asc',
  'name-desc',
  'import-asc',
  'import-desc',
  'duration-asc',
  'duration-desc',
] as const
export type SortMode = (typeof SORT_MODES)[number]

/** A view of a show: one category by its identifier, or all its cards (null). */
export type ShowView = string | null

/** A further view with sequential play; without `trackIds` it covers all music cards of the view. */
export interface SequentialScope {
  readonly categoryId: ShowView
  readonly trackIds?: readonly string[] | undefined
}

export interface Category {
  readonly id: string
  readonly name: string
  readonly color: string
  /** A standby room: music cards may continue into it when they end. */
  readonly isStandby?: boolean | undefined
}

/** Starts the target card when the source card's sound passes the marker at `time` (seconds). */
export interface WaveformMarkerLink {
  readonly time: number
  readonly targetId: string
}

/** A piece of a text card's text in one colour. */
export interface NoteRun {
  readonly text: string
  readonly color?: string | undefined
}

/** How a card takes part in timecode; absent means "inherit". */
export type TrackTimecodePolicy =
  | { readonly mode: 'inherit' }
  | { readonly mode: 'custom'; readonly start: string }
  | { readonly mode: 'off' }

/** Proof that `mediaId` is a playback copy of `originalMediaId`. */
export interface CompatibilityPlayback {
  readonly version: 1
  readonly originalMediaId: string
  readonly mediaId: string
}

export type TrackStatus = 'checking' | 'ready' | 'error'

export const CHANNEL_MODES = ['original', 'left-to-both', 'right-to-both'] as const
export type ChannelMode = (typeof CHANNEL_MODES)[number]

/** What every card has. All times are seconds of the source file. */
interface CardBase {
  readonly id: string
  readonly title: string
  readonly fileName: string
  /** Upper-case label such as MP3. */
  readonly format: string
  /** Empty for a card in no category. */
  readonly categoryId: string
  /** A colour name kept with the card; the views draw from `cardColor`. */
  readonly color: string
  readonly cardColor?: string | undefined
  /** 0 until the file has been measured. */
  readonly duration: number
  readonly fadeIn: number
  readonly fadeOut: number
  readonly cueIn: number
  /** 0 means the end of the file. */
  readonly cueOut: number
  readonly loop: boolean
  /** Starting the card fades out the others on its output. */
  readonly solo: boolean
  readonly status: TrackStatus
  /** The name in lists, shown in place of the title. */
  readonly note?: string | undefined
  /** Cell in the grid of the card's category. */
  readonly slot?: number | undefined
  /** Cell in the all-music grid. */
  readonly allSlot?: number | undefined
  /** Milliseconds since the epoch. */
  readonly importedAt?: number | undefined
  readonly compatibilityPlayback?: CompatibilityPlayback | undefined
  readonly lyrics?: TrackLyrics | undefined
}

/** What only a music card may hold. */
export interface AudioFields {
  readonly mediaId?: string | undefined
  /** What the media element plays: "/media/…", or "blob:…" for a file held in memory. */
  readonly src?: string | undefined
  /** The file as imported, while the card plays a prepared copy. */
  readonly originalMediaId?: string | undefined
  readonly originalSrc?: string | undefined
  readonly quickPlayKey?: string | undefined
  readonly tagLabel?: string | undefined
  readonly tagColor?: string | undefined
  readonly noteFontScale?: number | undefined
  readonly tagFontScale?: number | undefined
  /** Overview peaks, 0 to 1. */
  readonly waveform?: readonly number[] | undefined
  readonly waveformDetail?: WaveformDetail | undefined
  /** Seconds, ascending. */
  readonly waveformMarkers?: readonly number[] | undefined
  readonly waveformMarkerLinks?: readonly WaveformMarkerLink[] | undefined
  readonly timecode?: TrackTimecodePolicy | undefined
  readonly seekIndexPending?: boolean | undefined
  readonly playbackProfile?: string | undefined
  readonly error?: string | undefined
  readonly hasPlayed?: boolean | undefined
  /** Percent; absent means 100. */
  readonly volumeRatio?: number | undefined
  /** 0.5 to 2; absent means 1. */
  readonly playbackRate?: number | undefined
  /** Absent means true. */
  readonly preservePitch?: boolean | undefined
  /** At most 12 either way. */
  readonly pitchSemitones?: number | undefined
  readonly channelMode?: ChannelMode | undefined
  readonly channelCopyEnabled?: boolean | undefined
  /** The card plays on the monitor output. */
  readonly monitorOutput?: boolean | undefined
  readonly loudnessGainDb?: number | undefined
  readonly loudnessMeasurementMediaId?: string | undefined
  readonly loudnessAnalysisStatus?: 'measured' | 'silent' | 'error' | undefined
  readonly loudnessAnalysisError?: string | undefined
  /** Milliseconds since the epoch. */
  readonly loudnessMeasuredAt?: number | undefined
  readonly loudnessLufs?: number | undefined
  readonly loudnessTruePeakDb?: number | undefined
  readonly loudnessTargetLufs?: number | undefined
  /** When the card ends by itself, go on in a standby room. */
  readonly jumpToStandby?: boolean | undefined
  readonly standbyCategoryId?: string | undefined
}

/** What only a text card may hold; the normaliser gives it everything but the colours. */
export interface TextFields {
  readonly noteText?: string | undefined
  readonly noteRuns?: readonly NoteRun[] | undefined
  readonly noteContentVersion?: 1 | undefined
  readonly noteTextColor?: string | undefined
  readonly noteFontSize?: number | undefined
  readonly noteTextAlign?: 'left' | 'center' | 'right' | undefined
  readonly noteFontFamily?: 'sans' | 'serif' | 'mono' | undefined
  readonly noteFontWeight?: 'normal' | 'bold' | undefined
  readonly noteItalic?: boolean | undefined
}

/** Of a programme sheet alone. */
export interface ProgramFields {
  readonly programName?: string | undefined
  readonly programBackground?: string | undefined
}

/** Of a note card alone. */
export interface NoteFields {
  readonly stageAssistantAutoSend?: boolean | undefined
}

/** Fields that a kind of card never has: reading them is fine, writing them doesn't compile. */
type Never<Fields> = { readonly [K in keyof Fields]?: never }

export interface AudioTrack
  extends CardBase,
    AudioFields,
    Never<TextFields>,
    Never<ProgramFields>,
    Never<NoteFields> {
  readonly kind?: 'audio' | undefined
}

export interface NoteTrack
  extends CardBase,
    TextFields,
    NoteFields,
    Never<AudioFields>,
    Never<ProgramFields> {
  readonly kind: 'note'
}

export interface ProgramTrack
  extends CardBase,
    TextFields,
    ProgramFields,
    Never<AudioFields>,
    Never<NoteFields> {
  readonly kind: 'program'
}

export type TextTrack = NoteTrack | ProgramTrack

/** A cue card: music, a note, or a programme sheet. */
export type Track = AudioTrack | TextTrack

/** True for both kinds of text card. */
export function isNoteTrack(track: Track): track is TextTrack {
  return track.kind === 'note' || track.kind === 'program'
}

export function isProgramTrack(track: Track): track is ProgramTrack {
  return track.kind === 'program'
}

export function isAudioTrack(track: Track): track is AudioTrack {
  return !isNoteTrack(track)
}

/** Marks a show that is mirrored from another computer. */
export interface SyncMirror {
  readonly version: 1
  readonly originId: string
  readonly sourceId: string
}

/** A show. Its sequential play has one primary view in three fields, and further views in a list. */
export interface Project {
  readonly id: string
  readonly name: string
  readonly categories: readonly Category[]
  /** Every card of every category, in stored order. */
  readonly tracks: readonly Track[]
  readonly sequential?: boolean | undefined
  /** Absent means "manual". */
  readonly sortMode?: SortMode | undefined
  readonly sequentialCategoryId?: ShowView | undefined
  /** A subset of the primary view; absent means all of it. */
  readonly sequentialTrackIds?: readonly string[] | undefined
  readonly sequentialScopes?: readonly SequentialScope[] | undefined
  readonly syncMirror?: SyncMirror | undefined
  /** The mark of what was written in it when all of that stood somewhere else, too: on a host, or in a copy. */
  readonly keptWriting?: string | undefined
}

/** The whole library as it is saved. */
export interface PersistedState {
  readonly version: 1
  readonly projects: readonly Project[]
  readonly activeProjectId: string
  readonly activeCategoryId: ShowView
  readonly selectedId: string | null
  readonly volume: number
  readonly outputDeviceId: string
  readonly uiScale: number
  readonly columns: number
  readonly gridRows: number
  readonly shortcuts?: ShortcutMap | undefined
}

/** The library file: the saved library in its envelope. */
export interface PersistedStateDocument {
  readonly version: 1
  readonly updatedAt?: string | undefined
  readonly data: PersistedState
}
