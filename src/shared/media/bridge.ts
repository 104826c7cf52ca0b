import { assetRequest, event, local, request } from '#shared/bridge/kinds'
import { isCount, isNumber, oneOf, readCounts } from '#shared/bridge/read'
import type { Saved } from '#shared/bridge/records'
import { isRequestId } from '#shared/identifiers'
import { cutText } from '#shared/text/cut'
import { isRecord } from '#shared/values'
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
  LoopSound,
  MediaCollection,
  NextBatchRequest,
  PreparePlaybackOptions,
  TimingExport,
} from './records'
import type { WaveformDetail } from './waveform-detail'

/** Stands for the path of a dropped file; good once, for a short time, for the page that dropped it. */
export type DropHandle = string

/** Only the fields that the page reads, each only when it holds what it should. */
function readImportProgress(value: unknown): [AudioImportProgress] | null {
  if (!isRecord(value) || !oneOf(value.phase, ['discovering', 'copying'])) return null
  const { fileName, stage, startedAt, importRequestId, lastProgressAt, bytes } = value
  return [
    {
      phase: value.phase,
      ...readCounts(value),
      ...(typeof fileName === 'string' && { fileName: cutText(fileName, 200) }),
      ...(oneOf(stage, ['hashing', 'copying', 'extracting', 'index_write']) && { stage }),
      ...(isNumber(startedAt) && { startedAt }),
      ...(isRequestId(importRequestId) && { importRequestId }),
      ...(isNumber(lastProgressAt) && { lastProgressAt }),
      ...(isCount(bytes) && { bytes }),
    },
  ]
}

function readPreparationProgress(value: unknown): [AudioPreparationProgress] | null {
  const usable =
    isRecord(value) &&
    typeof value.requestId === 'string' &&
    typeof value.phase === 'string' &&
    isNumber(value.startedAt)
  return usable ? [value as unknown as AudioPreparationProgress] : null
}

const sentHandles = (handles: DropHandle[]) => (Array.isArray(handles) ? handles : [])

const sentImport = (options?: ImportRequestOptions): ImportRequestOptions => ({
  importRequestId: options?.importRequestId,
  ...(options?.progressive === true && { progressive: true }),
})

/** Music that is brought in, checked and made ready to play. */
export const mediaBridge = {
  ombrixDesktop: {
    /** Handles of the files dropped last, in their order; each drop is given out once. */
    takeDroppedFiles: local<() => Promise<DropHandle[]>>(),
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
        whileMoving: 'deferred',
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
    /**
     * Answers when any range of the file can be served as an endless loop; null: it can't be. Of a playback copy, the
     * original has the music without the silence of its encoder.
     */
    prepareLoop:
      request<(mediaId: string, originalMediaId?: string) => LoopSound | null>('audio:prepare-loop'),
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
  },
  relays: {
    registerDrop: request<(paths: string[]) => DropHandle[]>('drop:register'),
  },
}
