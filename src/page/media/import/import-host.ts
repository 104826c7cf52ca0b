import type { DesktopBridge } from '#shared/bridge/table'
import type { DropHandle } from '#shared/media/bridge'
import type { AudioFailure, AudioImportResult } from '#shared/media/records'
import type { Scope } from '#shared/scope'
import type { Project, ShowView, Track } from '#shared/show/records'
import type { PageEnv } from '../../env'
import type { CardPatch } from '../card-checks'
import type { PlayableAudioChecks } from '../playable-audio'
import type { Waveforms } from '../waveforms'
import type { ImportRun } from './import-run'
import type { ImportTarget } from './import-target'

/** What the import reads of the window; the same record as long as nothing changed. */
export interface ImportView extends ImportFeedback {
  readonly projects: readonly Project[]
  readonly activeProjectId: string
  readonly activeCategoryId: ShowView
  readonly search: string
  readonly selection: { readonly primaryId: string | null; readonly ids: readonly string[] }
  readonly showLocked: boolean
  readonly restore: 'running' | 'done' | 'failed'
}

/** What the header shows of a running import; the Player holds it for the views. */
export interface ImportProgress {
  readonly phase: 'choosing' | 'discovering' | 'copying' | 'checking'
  readonly done?: number
  readonly total?: number
  readonly fileName?: string
  readonly stage?: 'hashing' | 'copying' | 'extracting' | 'index_write'
  readonly bytes?: number
  readonly startedAt: number
  readonly lastProgressAt?: number
  readonly updatedAt: number
  readonly importRequestId: string
  readonly activeFiles?: readonly {
    readonly id: string
    readonly fileName: string
    readonly requestId?: string
    readonly phase: string
    readonly startedAt: number
    readonly elapsedMs?: number
  }[]
  readonly canceling?: boolean
  readonly cancelConfirming?: boolean
  readonly cancelPending?: boolean
}

export interface ImportFeedback {
  readonly importBusy: boolean
  readonly importProgress: ImportProgress | null
  readonly importProgressHidden: boolean
  /** Files are dragged over the window. */
  readonly isDragging: boolean
}

/** Everything that the import asks of the Player. */
export interface ImportHost {
  readonly env: PageEnv
  /** Ends with the window. */
  readonly scope: Scope
  /** Absent in an ordinary browser: then the page reads the files itself. */
  readonly desktop: DesktopBridge | undefined
  readonly checks: PlayableAudioChecks
  readonly waveforms: Waveforms
  state(): ImportView
  /** Changes the shows, and the view with them when given, in one step that is seen at once by everybody. */
  commit(change: {
    projects(projects: readonly Project[]): readonly Project[]
    activeCategoryId?: ShowView
    search?: string
  }): void
  /** What the header and the drop hint show. */
  show(feedback: Partial<ImportFeedback>): void
  patchTrack(id: string, patch: CardPatch): void
  /** The card alone, which also becomes the start of a range selection. */
  select(id: string): void
  notify(message: string, kind?: 'info' | 'error'): void
  /**
   * Writes the library when it changed since the last write; without `force` at most every 2 s.
   * Fails when the write isn't confirmed, after showing that in the save indicator.
   */
  saveNow(force: boolean): Promise<void>
  /** Builds the deck of a card that will probably be played next. */
  prepareDeck(track: Track): void
  /** True while the window is about to close: nothing new may begin. */
  closing(): boolean
  /** Why nothing may be brought in now, beside the show lock. */
  obstacle(): ImportObstacle | null
  /** Looks into a dropped show package. */
  openPackage(handle: DropHandle): void
}

/**
 * Another computer leads the show, a show package or music folder is being written or read, or its dialog waits for
 * the operator, perhaps put away.
 */
export type ImportObstacle = 'following' | 'transfer' | 'dialog'

/** A drag of the system, as React and the browser report it. */
export type FileDrag = Pick<
  DragEvent,
  'target' | 'clientX' | 'clientY' | 'dataTransfer' | 'preventDefault' | 'stopPropagation'
>

/** The import's part in the Player's table of operations. */
export interface ImportOps {
  /** The import button. */
  requestImport(): Promise<void>
  /** Takes a drop of files, wherever it is; any other drop is left alone. */
  onDrop(event: FileDrag, foldersAsCategories?: boolean): Promise<void>
  /** While an import runs, files that are dragged over the window stop here. */
  blockBusyImportDrag(event: FileDrag, dropped?: boolean): void
  /**
   * For music that comes some other way: takes the window's one place for imports, and leaves the selection alone,
   * since the operator has prepared it.
   */
  beginImportSession(phase: ImportProgress['phase']): ImportRun
  /** Makes cards of an answer of the desktop side, and completes when they are checked. */
  consumeImportResult(
    run: ImportRun,
    answer: AudioImportResult | AudioFailure,
    target: ImportTarget,
  ): Promise<void>
  // For songs that come one by one: one that fails keeps none of the others back.
  /** Fails when the target takes no cards any more. */
  validateImportTarget(run: ImportRun, target: ImportTarget): void
  /** Completes when the file's card is in the show; an inbox song's only when it plays. */
  insertImportedFiles(run: ImportRun, target: ImportTarget, answer: AudioImportResult): Promise<void>
  /** Fails when the library can't be saved now. */
  checkpointImportedMusic(): Promise<void>
  finishImportSession(run: ImportRun): Promise<void>
  cancelCurrentImport(): Promise<void>
  /** Before the window closes: cancels a running import and ends once its files are safe, or fails. */
  endImport(): Promise<void>
}
