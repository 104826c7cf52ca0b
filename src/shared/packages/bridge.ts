import { event, request } from '#shared/bridge/kinds'
import { oneOf, readCounts } from '#shared/bridge/read'
import { isRequestId } from '#shared/identifiers'
import type { DropHandle } from '#shared/media/bridge'
import type { Project } from '#shared/show/records'
import { isRecord } from '#shared/values'

export interface StorageRestartFailure {
  stage: 'save' | 'prepare' | 'restart'
  message: string
  detail?: string
}

export interface ShowPackageProgress {
  operation: 'import' | 'export'
  phase: 'preparing' | 'packing' | 'unpacking' | 'checking' | 'extracting' | 'copying' | 'finishing'
  transferId?: string
  cancellable?: boolean
  playbackProtected?: boolean
  done?: number
  total?: number
}

function readShowPackageProgress(value: unknown): [ShowPackageProgress] | null {
  if (!isRecord(value) || !oneOf(value.operation, ['import', 'export'])) return null
  const { operation, phase, transferId, cancellable, playbackProtected } = value
  if (
    !oneOf(phase, ['preparing', 'packing', 'unpacking', 'checking', 'extracting', 'copying', 'finishing'])
  ) {
    return null
  }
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

export const packagesBridge = {
  ombrixDesktop: {
    confirmProjectStorageStartup: request<() => unknown>('project-storage:confirm-startup'),
    getProjectStorage: request<() => unknown>('project-storage:get'),
    setProjectStorage: request<(enabled: boolean) => unknown>('project-storage:set'),
    onProjectStorageRestartFailed: event<(failure: StorageRestartFailure) => void>(
      'project-storage:restart-failed',
    ),
    onProjectStoragePrepareRestart: event<() => void>('project-storage:prepare-restart'),
    exportMusicFolder: request<(project: Project, options?: unknown) => unknown>('show:export-music', {
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    }),
    previewShowExport: request<(project: Project, options?: unknown) => unknown>('show:preview-export', {
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    }),
    exportShow: request<(payload: unknown) => unknown>('show:export', {
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    }),
    previewShowImport: request<(source?: DropHandle, options?: unknown) => unknown>('show:preview-import', {
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    }),
    cancelTransfer: request<(transferId: string) => unknown>('show:cancel-transfer'),
    cancelShowImport: request<(previewToken: string) => { canceled: true }>('show:cancel-import'),
    importShow: request<(options: unknown) => unknown>('show:import', {
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    }),
    onShowPackageProgress: event<(progress: ShowPackageProgress) => void>('show:progress', {
      needsFunction: 'Show progress handler must be a function',
      receive: readShowPackageProgress,
    }),
  },
}
