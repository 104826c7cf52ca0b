export const MAX_LYRIC_LINES = 2000
/** Characters of all line texts of one document. */
export const MAX_LYRIC_TEXT = 65536
/** Words of one line. */
export const MAX_LYRIC_WORDS = 512
/** Characters of one line, and of one word. */
export const MAX_LINE_TEXT = 512
/** Characters of a file name, a title and an artist. */
export const MAX_LYRIC_NAME = 256
/** Seconds: no song is longer than a day. */
export const LATEST_LYRIC_TIME = 86400
export const MAX_OFFSET_MS = 120000

/** Bytes of one lyrics file. */
export const MAX_LRC_BYTES = 1024 * 1024
export const MAX_CATALOG_ENTRIES = 5000
/** Characters of all line texts of the library. */
export const MAX_CATALOG_TEXT = 4 * 1024 * 1024
/** UTF-8 bytes of the library as JSON. */
export const MAX_CATALOG_SERIALIZED_BYTES = 16 * 1024 * 1024

/** One timed word of a line; its inner and edge blanks belong to it. */
export interface LyricWord {
  /** Seconds. */
  readonly time: number
  readonly text: string
}

/** One timed line; an empty text is a pause. */
export interface LyricLine {
  /** Seconds, later than the line before. */
  readonly time: number
  readonly text: string
  /** Present only when the word texts joined give the line. */
  readonly words?: readonly LyricWord[] | undefined
}

/** The timed lyrics of one song. */
export interface LyricsDocument {
  readonly version: 1
  readonly id: string
  /** Name of the lyrics file, without a folder. */
  readonly fileName: string
  /** Shows the lyrics later (above 0) or earlier. */
  readonly offsetMs: number
  readonly lines: readonly LyricLine[]
  readonly title?: string | undefined
  readonly artist?: string | undefined
  /** How the document came to its card. */
  readonly match?: 'auto' | 'manual' | undefined
}

export type TrackLyrics = LyricsDocument

/** The documents that were imported on this computer, and whether displays show lyrics at all. */
export interface LyricsCatalog {
  readonly version: 1
  readonly enabled: boolean
  /** The oldest first; each identifier once. */
  readonly entries: readonly LyricsDocument[]
}
