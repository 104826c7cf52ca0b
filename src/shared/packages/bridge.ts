/*
 * Declares the requests and events through which the project's storage is moved and shows are
 * exported or imported, each entry tying a channel to its types. Calls that work on a package
 * share the TRANSFER policy; the two cancellations go without it. An import may begin with a
 * preview, whose token then goes to importShow or cancelShowImport. Progress is rebuilt field by
 * field by a reader of its own.
 */
import { event, request } from '#shared/bridge/kinds'
import { oneOf, readCounts } from '#shared/bridge/read'
import { isRequestId } from '#shared/identifiers'
import type { DropHandle } from '#shared/media/bridge'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'
import type { ProjectStorageStatus, StorageRestartFailure } from './project-storage'
import {
  type Dismissed,
  type MusicFolderExportOptions,
  type MusicFolderResult,
  type ShowExportPayload,
  type ShowExportPreview,
  type ShowExportResult,
  type ShowImportPreview,
  type ShowImportRequest,
  type ShowImportResult,
  type ShowTransferProgress,
  TRANSFER_PHASES,
  type TransferCancel,
  type TransferOptions,
} from './records'
import type { GeneralSettings } from './settings'

/**
 * Answers the handler's arguments as a tuple of one, or null for a value that is no progress.
 */
function readShowTransferProgress(value: unknown): [ShowTransferProgress] | null {
  if (!isRecord(value)) return null
  const { operation, phase, transferId, cancellable, playbackProtected } = value
  // Operation and phase are required, so a wrong one costs the whole value; a wrong optional field
  // below costs only itself.
  if (!oneOf(operation, ['import', 'export']) || !oneOf(phase, TRANSFER_PHASES)) return null
  // Spreading false adds no key: a cancellable of 'yes' is left out, while false is kept, since
  // the type is tested and not the truth.
  return [
    {
      operation,
      phase,
      ...readCounts(value),
      ...(isRequestId(transferId) && { transferId }),
      ...(typeof cancellable === 'boolean' && { cancellable }),
      ...(typeof playbackProtected === 'boolean' && { playbackProtected }),
    },
  ]
}

/** Work on show packages is held back while the window closes, and while the project data is about to move. */
const TRANSFER = { whileClosing: 'refused-unless-moving', restart: 'work' } as const

/**
 * importShow takes either a preview's token with the chosen shows and sections, or a scope and
 * index without one. The transferId given in a request is what cancelTransfer expects, so the
 * caller has to keep it while the transfer runs.
 */
export const packagesBridge = {
  ombrixDesktop: {
    confirmProjectStorageStartup: request<() => { ok: boolean }>('project-storage:confirm-startup'),
    getProjectStorage: request<() => ProjectStorageStatus>('project-storage:get'),
    setProjectStorage: request<(enabled: boolean) => { ok: true }>('project-storage:set'),
    onProjectStorageRestartFailed: event<(failure: StorageRestartFailure) => void>(
      'project-storage:restart-failed',
    ),
    onProjectStoragePrepareRestart: event<() => void>('project-storage:prepare-restart'),
    exportMusicFolder: request<
      (projects: readonly Project[], options: MusicFolderExportOptions) => MusicFolderResult
    >('show:export-music', TRANSFER),
    previewShowExport: request<
      (
        projects: readonly Project[],
        options: TransferOptions & { general?: GeneralSettings },
      ) => ShowExportPreview
    >('show:preview-export', TRANSFER),
    exportShow: request<(payload: ShowExportPayload) => ShowExportResult>('show:export', TRANSFER),
    /** Without a handle the operator chooses a file. */
    previewShowImport: request<(source: DropHandle | null, options: TransferOptions) => ShowImportPreview>(
      'show:preview-import',
      TRANSFER,
    ),
    cancelShowImport: request<(previewToken: string) => Dismissed>('show:cancel-import'),
    importShow: request<(options: ShowImportRequest) => ShowImportResult>('show:import', TRANSFER),
    /** Answers when the transfer has ended, or after 2 s. */
    cancelTransfer: request<(transferId: string) => TransferCancel>('show:cancel-transfer'),
    onShowPackageProgress: event<(progress: ShowTransferProgress) => void>('show:progress', {
      needsFunction: 'Show progress handler must be a function',
      receive: readShowTransferProgress,
    }),
  },
}
