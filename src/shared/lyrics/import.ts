import type { LyricsDocument } from './records'

/** Refusals after which a picker has no session to go on with. */
export const PICKER_EXPIRED = '歌词选择窗口已失效，请重新打开'
export const PICKER_CANCELED = '歌词选择已取消'

export interface LyricsLocation {
  readonly name: string
  readonly path: string
}

export interface LyricsItem extends LyricsLocation {
  readonly kind: 'directory' | 'file'
}

/** What of a folder matters for lyrics. */
export interface LyricsDirectoryListing {
  readonly path: string
  /** Null at a root. */
  readonly parent: string | null
  readonly items: readonly LyricsItem[]
  /** The folder holds more than is listed. */
  readonly truncated: boolean
}

/** What was not imported, or ended the import; the message is a source text. */
export interface LyricsImportFailure {
  /** The file or folder; absent where the message is about the whole import. */
  readonly name?: string | undefined
  readonly message: string
}

export interface LyricsImportResult {
  readonly canceled: boolean
  readonly entries: readonly LyricsDocument[]
  /** What ended the import goes first; not every file that failed is among them. */
  readonly failures: readonly LyricsImportFailure[]
  /** How many files and folders failed. */
  readonly failed: number
}

/** Systems with a dialog for files and folders together answer what was chosen there. */
export type LyricsImportBegin =
  | {
      readonly mode: 'browse'
      readonly token: string
      readonly locations: readonly LyricsLocation[]
      readonly directory: LyricsDirectoryListing
    }
  | ({ readonly mode: 'native' } & LyricsImportResult)
