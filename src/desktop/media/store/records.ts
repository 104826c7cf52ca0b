import type { WaveformDetail } from '#shared/media/waveform-detail'
import type { FileIdentity } from '../file-identity'

/** The document "media-index.json". */
export interface MediaIndex {
  version: 1
  files: MediaFiles
}

/** Media identifier → entry. */
export type MediaFiles = Record<string, MediaEntry>

export interface MediaEntry {
  id: string
  /** Name inside the folder "media": the identifier, a dot, and the rest. */
  storedName: string
  sourceName: string
  mimeType: string
  size: number
  /** Modification time of the imported file. */
  lastModified: number
  /** ISO time of the latest import or reuse, from which the collector counts. */
  importedAt: string
  /** Shown in place of the extension. */
  formatLabel?: string
  verification?: AudioVerification
  /** The stored file when its bytes were last hashed again and fitted the identifier. */
  flacContentIdentity?: FileIdentity
  playbackId?: string
  /** The state of this file, and the kind of copy, for which `playbackId` was made. */
  playbackFingerprint?: string
}

export interface StoredMedia extends MediaEntry {
  /** Absolute path of the stored file. */
  path: string
}

/** The label of a copy that holds the frames of an MP3. */
export const SONG_LABEL = 'MP3'

export const VERIFICATION_VERSION = 1
export const FLAC_PCM_INTEGRITY_VERSION = 2

/** The kept result of a full check; valid while the stored file's identity is the same. */
export interface AudioVerification extends FileIdentity {
  version: number
  duration: number
  waveform: number[]
  detail?: WaveformDetail
  diagnostics?: CheckNote[]
  /** Null for other files; absent in records of older releases. */
  mpeg?: MpegFacts | null
  /** Only of files with the name of an Ogg file; absent in records of older releases. */
  vorbis?: boolean
  flacHeaderCorrection?: FlacFrameProof
  needsPreparation: boolean
  decodeErrorRate: number
  flacPcmIntegrityVersion?: number
}

export type CheckNote =
  | {
      code: 'wav_container_size_mismatch'
      container: 'RIFF' | 'RF64'
      declaredBytes: string
      actualBytes: number
    }
  | {
      code:
        | 'wav_trailing_bytes'
        | 'wav_data_size_unspecified'
        | 'wav_metadata_truncated'
        | 'wav_missing_padding'
    }
  | { code: 'flac_pcm_verified_decode_error'; checksum: 'md5'; frames: number }

export interface MpegFacts {
  layer: 1 | 2 | 3
  /** A Layer III file whose first frame holds a variable-rate header. */
  vbr: boolean
}

/** Proof that a FLAC declares more samples than were ever recorded, and lacks none. */
export interface FlacFrameProof {
  actualFrames: number
  declaredFrames: number
  blockSamples: number
  frameCount: number
  withinOneFrame: boolean
}
