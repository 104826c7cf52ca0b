import type { ImportedMedia } from '#shared/media/records'
import type { ChannelMode } from '#shared/show/records'

/** Names a job, so that it can be cancelled; without a usable name it can't be. */
export interface AudioJobOptions {
  readonly jobId?: string
}

export interface PitchCopyOptions extends AudioJobOptions {
  /** Levels are gains of the cards, never rendered. */
  readonly normalize?: false
  /** LUFS, −30 to −10. */
  readonly targetLufs?: number
  /** Whole, −12 to 12. */
  readonly pitchSemitones?: number
}

export interface LoudnessMeasurement {
  /** LUFS; null when the sound is silent or too short to be measured. */
  readonly integratedLufs: number | null
  /** dBFS. */
  readonly truePeakDb: number | null
  /** LU. */
  readonly loudnessRange: number | null
}

export interface PitchCopyResult {
  readonly file: ImportedMedia
  /** Seconds; a copy is exactly as long as its source. */
  readonly duration: number
  readonly integratedLufs: number | null
  readonly truePeakDb: number | null
  /** Only of an unchanged pitch. */
  readonly loudnessRange?: number | null
  readonly targetLufs: null
  readonly pitchSemitones: number
  /** Nothing had to be rendered. */
  readonly cacheHit: boolean
}

export interface ChannelScanResult {
  /** What brings sound to both sides, when only one carries any. */
  readonly channelMode: ChannelMode
}
