import type { WaveformDetail } from '#shared/media/waveform-detail'

export const MEDIA_ERROR_CODES = [
  'invalid_audio',
  'missing_media',
  'preparation_timeout',
  'preparation_busy',
  'preparation_unavailable',
  'preparation_deferred',
  'source_changed',
  'import_canceled',
  'native_worker_unavailable',
] as const

export type MediaErrorCode = (typeof MEDIA_ERROR_CODES)[number]

/** A failed media request: failures lose their code on the bridge, so this crosses it as an answer. */
export interface AudioFailure {
  ok: false
  error: { code: MediaErrorCode; message: string }
}

/** A file that lies in the store, under the name with which this request met it. */
export interface ImportedMedia {
  id: string
  /** Without the extension. */
  name: string
  fileName: string
  /** Lower case, with the dot; empty when there is none. */
  extension: string
  mimeType: string
  size: number
  lastModified: number
  url: string
  formatLabel?: string
  /** Names the file's record in the timing log. */
  diagnosticId?: string
}

export type ImportErrorCode =
  'too_many_files' | 'unsupported_type' | 'not_file' | 'empty_directory' | 'unreadable_path' | 'import_failed'

export interface AudioImportError {
  fileName?: string
  code: ImportErrorCode
  message: string
}

/** Where a batch stands in its plan; `processed` counts failed and skipped files too. */
export interface AudioImportBatch {
  planId: string
  batchIndex: number
  total: number
  processed: number
  done: boolean
}

export interface AudioImportResult {
  canceled: boolean
  files: ImportedMedia[]
  errors: AudioImportError[]
  batch?: AudioImportBatch
}

export type AudioImportStage = 'copying' | 'extracting' | 'hashing' | 'index_write'

export interface AudioImportProgress {
  phase: 'discovering' | 'copying'
  stage?: AudioImportStage
  startedAt?: number
  done?: number
  total?: number
  fileName?: string
  /** Bytes of the current file read or written so far. */
  bytes?: number
  lastProgressAt?: number
  importRequestId?: string
}

/** A dropped folder or file that can be imported; `path` is a handle, never a path. */
export interface AudioImportRoot {
  name: string
  isDirectory: boolean
  path: string
}

/** The answer of a full check. */
export interface AudioAsset {
  duration: number
  formatLabel: string
  /** 512 peaks from 0 to 1, the loudest being 1. */
  waveform: number[]
  detail?: WaveformDetail
  cacheHit: boolean
  /** The stored file must not be played as it is. */
  needsPreparation: boolean
  needsSeekIndex: boolean
}

/** How the desktop half answers a request whose caller wants the asset alone. */
export type AssetAnswer<Asset> = { ok: true; asset: Asset } | AudioFailure

/** The samples of a stored file, which can be repeated without a seam. */
export interface LoopSound {
  sampleRate: number
  frames: number
  /** Where the browser seeks in the file itself, it lands so many frames too early. */
  seekLag: number
}

export interface CachedAudioWaveform {
  waveform: number[]
  detail?: WaveformDetail
}

/** A phase of a check or a playback copy whose request carried a `diagnosticId`. */
export interface AudioPreparationProgress {
  requestId: string
  phase: string
  startedAt: number
}

export interface ImportRequestOptions {
  importRequestId?: string
  progressive?: boolean
}

export interface NextBatchRequest {
  importRequestId: string
  planId: string
  batchIndex: number
}

export interface InspectAudioOptions {
  background?: boolean
  diagnosticId?: string
  importRequestId?: string
}

export type PreparePlaybackOptions = Omit<InspectAudioOptions, 'background'>

export interface ImportSessionStart {
  requestId: string
}

export interface ImportSessionCancel {
  /** True once none of the session's work can still write. */
  safeToContinue: boolean
}

export interface ImportSessionFinish {
  finished: boolean
  canceled: boolean
  pending: boolean
}

/** A phase that the page measured, for the timing log. */
export interface AudioImportDiagnostic {
  requestId: string
  importRequestId?: string
  phase: string
  status?: string
  startedAt?: number
}

export type TimingExport = { canceled: true; empty?: true } | { canceled: false; filePath: string }

/** What a collection did with the stored files that nothing names. */
export interface MediaCollection {
  /** Something that may still need them is running, so nothing was touched. */
  busy: boolean
  removed: number
  /** Removals that a later collection has to finish. */
  pending: number
}
