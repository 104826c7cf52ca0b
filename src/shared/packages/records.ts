import type { Project } from '../show/records'
import type { GeneralSettings, ImportedSettings, SectionId, SettingsPreview } from './settings'

/** Shows of one package, and of one export. */
export const MAX_PROJECTS = 1000

export const TRANSFER_PHASES = [
  'preparing',
  'packing',
  'unpacking',
  'checking',
  'extracting',
  'copying',
  'finishing',
] as const
export type TransferPhase = (typeof TRANSFER_PHASES)[number]

/** How far an export or import is. */
export interface ShowTransferProgress {
  readonly operation: 'import' | 'export'
  readonly phase: TransferPhase
  readonly transferId?: string | undefined
  /** False from the moment at which it can only go on to its end. */
  readonly cancellable?: boolean | undefined
  /** It runs slower, since sound plays. */
  readonly playbackProtected?: boolean | undefined
  readonly done?: number | undefined
  readonly total?: number | undefined
}

/** Names a transfer in its requests, its progress and its cancellation. */
export interface TransferOptions {
  readonly transferId: string
}

export interface TransferCancel {
  /** Nothing of it can write any more. */
  readonly ended: boolean
}

/** A show as the dialog lists it. */
export interface ShowSummary {
  /** Its position in the package, or in the list that is exported. */
  readonly index: number
  readonly id: string
  readonly name: string
  /** Music cards only. */
  readonly trackCount: number
}

export interface ShowExportPreview extends SettingsPreview {
  readonly projects: readonly ShowSummary[]
  readonly projectCount: number
  readonly trackCount: number
}

/** What `json` of an export holds. */
export interface ShowExportContent {
  readonly projects: readonly Project[]
  readonly general: GeneralSettings
}

/** The shows cross the bridge as one text, which the desktop half hands on unread. */
export interface ShowExportPayload extends TransferOptions {
  readonly version: 1
  readonly projectCount: number
  readonly firstProjectName: string
  /** A `ShowExportContent`. */
  readonly json: string
}

export interface Dismissed {
  readonly canceled: true
}

export interface PackageSummary {
  readonly bytes: number
  readonly projectCount: number
  readonly trackCount: number
}

export type ShowExportResult =
  Dismissed | ({ readonly canceled: false; readonly filePath: string } & PackageSummary)

export interface MusicFolderOptions {
  readonly folderName: string
  /** Originals and the pitched copies in use; there is no other mode yet. */
  readonly audioMode: 'both'
}

export type MusicFolderExportOptions = MusicFolderOptions & TransferOptions
export type MusicFolderResult = Dismissed | { readonly canceled: false; readonly fileCount: number }

export type ShowImportPreview =
  | Dismissed
  | ({
      readonly canceled: false
      readonly previewToken: string
      readonly fileName: string
      readonly projects: readonly ShowSummary[]
    } & SettingsPreview)

/** What the operator has chosen of a preview. */
export interface PackageSelection {
  /** In the order in which the shows are to be added. */
  readonly projectIndices: readonly number[]
  readonly settingsSections: readonly SectionId[]
}

export type ShowImportRequest = TransferOptions &
  (
    | ({ readonly previewToken: string } & PackageSelection)
    | { readonly scope?: 'single' | 'all'; readonly projectIndex?: number }
  )

export type ShowImportResult =
  | Dismissed
  | {
      readonly canceled: false
      /** Under new identifiers; their music is in the store. */
      readonly projects: readonly Project[]
      readonly project: Project
      readonly projectCount: number
      readonly trackCount: number
      readonly fileName: string
      /** Only when no preview came before. */
      readonly sourcePath?: string | undefined
      readonly importedSettings: ImportedSettings
      readonly appliedSections: readonly SectionId[]
    }
