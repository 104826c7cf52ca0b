import type {
  MusicFolderOptions,
  PackageSelection,
  ShowSummary,
  ShowTransferProgress,
} from '#shared/packages/records'
import type { SettingsSection } from '#shared/packages/settings'

/** What the dialog lets choose from. */
export interface ShowPackagePreview {
  /** Another one for each preview: choices of the one before don't count for it. */
  readonly key: string
  /** Of an import. */
  readonly fileName?: string
  readonly projects: readonly ShowSummary[]
  readonly sections: readonly SettingsSection[]
  /** What was chosen of it before; without it everything is. */
  readonly selection?: PackageSelection
}

/** The operator's last choice for a music folder, which comes back with the dialog. */
export interface MusicFolderDraft extends MusicFolderOptions {
  readonly projectIndices: readonly number[]
}

export type PackageMode = 'export' | 'import'

export interface PackagesState {
  /** The dialog is open for this. */
  readonly mode: PackageMode | null
  readonly preview: ShowPackagePreview | null
  /** In the dialog, as a source text. */
  readonly error: string
  readonly folderDraft: MusicFolderDraft | null
  /** What runs now; there is one thing at a time. */
  readonly work: 'preview' | 'export' | 'import' | 'folder' | null
  /** It changes settings of this computer. */
  readonly importsSettings: boolean
  readonly progress: ShowTransferProgress | null
  /** Dialog and progress are put away, and the work goes on. */
  readonly hidden: boolean
  /** A cancellation was asked for. */
  readonly canceling: boolean
  /** The request for it is under way. */
  readonly cancelConfirming: boolean
}

export const CLOSED: Pick<PackagesState, 'mode' | 'preview' | 'error' | 'folderDraft'> = {
  mode: null,
  preview: null,
  error: '',
  folderDraft: null,
}

export const INITIAL: PackagesState = {
  ...CLOSED,
  work: null,
  importsSettings: false,
  progress: null,
  hidden: false,
  canceling: false,
  cancelConfirming: false,
}

/** Something is open or under way, and can be brought back. */
export const isPutAway = ({ hidden, work, mode }: PackagesState): boolean =>
  hidden && (work !== null || mode !== null)
