/*
 * Turns the measurement of an audio file into the fields that a card stores. One function records
 * the figures; the other builds on it for a card whose file is replaced, and works out a new gain
 * toward the card's old target.
 */
import type { LoudnessMeasurement } from '#shared/effects/audio-jobs'
import type { LoudnessFields } from '#shared/effects/loudness-fields'
import type { AudioTrack } from '#shared/show/records'
import { gainToward } from './plan'

type Measured = Pick<LoudnessMeasurement, 'integratedLufs' | 'truePeakDb'>

/** What a card keeps of a measurement of its file. */
export function measuredFields(
  mediaId: string,
  { integratedLufs, truePeakDb }: Measured,
  measuredAt: number,
): LoudnessFields {
  // Both figures are needed. With a peak of -60 but no integrated loudness the card is stored as
  // silent: it keeps the peak and loses its level.
  const isMeasured = integratedLufs !== null && truePeakDb !== null
  return {
    loudnessLufs: isMeasured ? integratedLufs : undefined,
    loudnessTruePeakDb: truePeakDb ?? undefined,
    loudnessMeasurementMediaId: mediaId,
    loudnessAnalysisStatus: isMeasured ? 'measured' : 'silent',
    loudnessAnalysisError: undefined,
    loudnessMeasuredAt: measuredAt,
    ...(isMeasured ? {} : { loudnessGainDb: undefined, loudnessTargetLufs: undefined }),
  }
}

/** The same for a card that gets another file: one that was levelled stands at its target again. */
export function levelledFields(
  { loudnessTargetLufs }: AudioTrack,
  mediaId: string,
  measured: Measured,
  measuredAt: number,
): LoudnessFields {
  const { integratedLufs, truePeakDb } = measured
  // The old gain belonged to the old file, so only the target carries over. A card that had no
  // target gets neither field.
  const levelled = loudnessTargetLufs !== undefined && integratedLufs !== null && truePeakDb !== null
  return {
    ...measuredFields(mediaId, measured, measuredAt),
    loudnessGainDb: levelled ? gainToward({ integratedLufs, truePeakDb }, loudnessTargetLufs) : undefined,
    loudnessTargetLufs: levelled ? loudnessTargetLufs : undefined,
  }
}
