import type {
  AudioAsset,
  AudioFailure,
  AudioImportDiagnostic,
  AudioImportProgress,
  AudioImportResult,
  AudioImportRoot,
  AudioPreparationProgress,
  CachedAudioWaveform,
  ImportedMedia,
  ImportRequestOptions,
  ImportSessionCancel,
  ImportSessionFinish,
  ImportSessionStart,
  InspectAudioOptions,
  MediaCollection,
  NextBatchRequest,
  PreparePlaybackOptions,
  TimingExport,
} from '#shared/media/records'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { PersistedState, Project } from '#shared/show/records'
import { assetRequest, event, local, onWindows, request, value } from './kinds'
import { readFlag, readImportProgress, readPreparationProgress, readShowPackageProgress } from './progress'
import type {
  DropHandle,
  InitialUiPreferences,
  LoadedState,
  MonitorDisplayDocument,
  Saved,
  SavedState,
  ShowPackageProgress,
  StorageRestartFailure,
  SystemVolume,
} from './records'

const facts = {
  isDesktop: value<true>(),
  platform: value<string>(),
  arch: value<string>(),
  initialUiPreferences: value<InitialUiPreferences>(),
  initialMonitorPreferences: value<MonitorDisplayDocument | undefined>(),
}

const frame = {
  copyText: request<(text: string) => true>('clipboard:write-text'),
  readCueClipboard: request<() => string>('clipboard:read-cue'),
  onWindowDragRecovery: onWindows(
    event<() => void>('window:drag-recovery', {
      needsFunction: 'Window drag handler must be a function',
      receive: () => [],
    }),
  ),
  recordPlaybackDiagnostics: request<(payload: unknown) => unknown>('diagnostics:playback-record'),
  exportPlaybackDiagnostics: request<(payload: { events: unknown[] }) => { canceled: boolean }>(
    'diagnostics:playback-export',
  ),
  getUiPreferences: request<() => UiPreferences>('ui-preferences:get'),
  setUiPreferences: request<(preferences: UiPreferences) => Saved>('ui-preferences:set'),
  loadState: request<() => LoadedState>('state:load'),
  saveState: request<(library: PersistedState) => SavedState>('state:save'),
  /** Keeps one handler, which saves before the window closes; a later one replaces it. */
  onBeforeClose: local<(save: () => unknown) => () => void>(),
  /** Handles of the files dropped last, in their order; each drop is given out once. */
  takeDroppedFiles: local<() => Promise<DropHandle[]>>(),
  getSystemVolume: request<() => SystemVolume>('system-volume:get'),
  setSystemVolume: request<(volume: number) => SystemVolume>('system-volume:set'),
  /** Every output is gone: the system's sound service may have been started anew. */
  renewSound: request<() => void>('sound:renew'),
  getWindowVisibility: request<() => boolean>('window:visible'),
  onWindowVisibility: event<(visible: boolean) => void>('window:visibility', {
    needsFunction: 'Window visibility handler must be a function',
    receive: readFlag,
  }),
  toggleFullScreen: request<() => { supported: boolean; fullScreen: boolean }>('window:toggle-full-screen'),
  minimizeWindow: request<() => { supported: boolean }>('window:minimize'),
  toggleMaximizeWindow: request<() => { supported: boolean; maximized: boolean }>('window:toggle-maximize'),
  closeWindow: request<() => { supported: boolean }>('window:close'),
  setPreventSleep: request<(enabled: boolean) => { active: boolean }>('power:prevent-sleep', {
    send: (enabled) => [Boolean(enabled)],
  }),
}

const sentHandles = (handles: DropHandle[]) => (Array.isArray(handles) ? handles : [])

const sentImport = (options?: ImportRequestOptions): ImportRequestOptions => ({
  importRequestId: options?.importRequestId,
  ...(options?.progressive === true && { progressive: true }),
})

const media = {
  getAudioWaveform: request<(mediaId: string, options?: { background?: boolean }) => number[] | null>(
    'audio:waveform',
    {
      send: (mediaId, options) => [mediaId, { background: options?.background === true }],
      restart: 'background',
    },
  ),
  getCachedAudioWaveform: request<(mediaId: string) => CachedAudioWaveform | null>('audio:waveform-cached'),
  getWaveformDetail: request<(mediaId: string) => WaveformDetail | null>('audio:waveform-detail', {
    restart: 'background',
  }),
  getFineWaveformDetail: request<
    (mediaId: string, options?: { allowBuild?: boolean }) => WaveformDetail | null
  >('audio:fine-waveform-detail', {
    send: (mediaId, options) => [mediaId, { allowBuild: options?.allowBuild === true }],
    restart: 'background',
  }),
  inspectAudioAsset: assetRequest<(mediaId: string, options?: InspectAudioOptions) => AudioAsset>(
    'audio:inspect-asset',
    {
      send: (mediaId, options) => [
        mediaId,
        {
          background: options?.background === true,
          diagnosticId: options?.diagnosticId,
          importRequestId: options?.importRequestId,
        },
      ],
      whileClosing: 'refused-unless-moving',
      restart: 'background',
    },
  ),
  promoteAudioInspection: request<(mediaId: string) => { promoted: number }>('audio:promote-inspection'),
  prepareAudioPlayback: assetRequest<(mediaId: string, options?: PreparePlaybackOptions) => ImportedMedia>(
    'audio:prepare-playback',
    {
      send: (mediaId, options) => [
        mediaId,
        { diagnosticId: options?.diagnosticId, importRequestId: options?.importRequestId },
      ],
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    },
  ),
  setAudioPlaybackActive: request<(active: boolean, actualPlayback?: boolean) => Saved>(
    'audio:playback-active',
    { send: (active, actualPlayback = active) => [active === true, actualPlayback === true] },
  ),
  onAudioPreparationProgress: event<(progress: AudioPreparationProgress) => void>(
    'audio:preparation-progress',
    {
      needsFunction: 'Audio preparation handler must be a function',
      receive: readPreparationProgress,
    },
  ),
  recordAudioImportDiagnostic:
    request<(diagnostic: AudioImportDiagnostic) => void>('audio:diagnostic-record'),
  exportAudioImportDiagnostics: request<() => TimingExport>('audio:diagnostic-export'),
  beginAudioImport: request<(options: ImportSessionStart) => ImportSessionStart>('audio:import-begin', {
    send: (options) => [{ requestId: options?.requestId }],
    whileClosing: 'refused-unless-moving',
  }),
  cancelAudioImport: request<(requestId: string) => ImportSessionCancel>('audio:import-cancel'),
  finishAudioImport: request<(requestId: string) => ImportSessionFinish>('audio:import-finish'),
  selectAudioFiles: request<(options?: ImportRequestOptions) => AudioImportResult | AudioFailure>(
    'audio:select',
    {
      send: (options) => [sentImport(options)],
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    },
  ),
  importAudioPaths: request<
    (handles: DropHandle[], options?: ImportRequestOptions) => AudioImportResult | AudioFailure
  >('audio:import-paths', {
    send: (handles, options) => [sentHandles(handles), sentImport(options)],
    whileClosing: 'refused-unless-moving',
    restart: 'work',
  }),
  nextAudioImportBatch: request<(next: NextBatchRequest) => AudioImportResult | AudioFailure>(
    'audio:import-next',
    {
      send: (next) => [
        {
          importRequestId: next?.importRequestId,
          planId: next?.planId,
          batchIndex: next?.batchIndex,
        },
      ],
      whileClosing: 'refused-unless-moving',
      restart: 'work',
    },
  ),
  inspectAudioImportPaths: request<
    (
      handles: DropHandle[],
      options?: Pick<ImportRequestOptions, 'importRequestId'>,
    ) => AudioImportRoot[] | AudioFailure
  >('audio:inspect-import-paths', {
    send: (handles, options) => [sentHandles(handles), { importRequestId: options?.importRequestId }],
    whileClosing: 'refused-unless-moving',
    restart: 'work',
  }),
  onAudioImportProgress: event<(progress: AudioImportProgress) => void>('audio:import-progress', {
    needsFunction: 'Audio progress handler must be a function',
    receive: readImportProgress,
  }),
  getAudioSampleRate: request<(mediaId: string) => number | null>('audio:get-sample-rate'),
  getMediaUrl: request<(mediaId: string) => string | null>('audio:get-url'),
  garbageCollectMedia: request<(mediaIds: string[]) => MediaCollection>('audio:garbage-collect', {
    restart: 'background',
  }),
}

const packages = {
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
}

const cuesAndHelp = {
  getCueQuickPhrases: request<() => unknown>('cue-phrases:get'),
  saveCueQuickPhrases: request<(patch: unknown) => unknown>('cue-phrases:save'),
  saveMonitorPreferences: request<(patch: unknown, missingOnly?: boolean) => unknown>(
    'monitor-display:save',
    { send: (patch, missingOnly) => [patch, missingOnly === true] },
  ),
  getHelpContent: request<() => unknown>('help:get'),
  onHelpContent: event<(content: unknown) => void>('help:changed'),
  getDeveloperInfo: request<() => unknown>('developer-info:get'),
  onDeveloperInfo: event<(information: unknown) => void>('developer-info:changed'),
  checkStartupMessage: request<() => unknown>('startup-message:check'),
  reportUsageActivity: request<() => boolean>('usage:report'),
  snoozeStartupMessagesThisWeek: request<(id: string) => boolean>('startup-message:snooze'),
  markStartupMessageSeen: request<(id: string) => boolean>('startup-message:seen'),
  openMessageLink: request<(url: string) => boolean>('startup-message:open-link'),
}

export const ombrixDesktop = { ...facts, ...frame, ...media, ...packages, ...cuesAndHelp }
