import type { AudioTrack } from '#shared/show/records'

/** What a card knows of its loudness. */
export const LOUDNESS_FIELDS = [
  'loudnessGainDb',
  'loudnessTargetLufs',
  'loudnessLufs',
  'loudnessTruePeakDb',
  'loudnessMeasurementMediaId',
  'loudnessAnalysisStatus',
  'loudnessAnalysisError',
  'loudnessMeasuredAt',
] as const satisfies readonly (keyof AudioTrack)[]

/** The card without its loudness, to be laid over it. */
export const NO_LOUDNESS: Partial<AudioTrack> = Object.fromEntries(
  LOUDNESS_FIELDS.map((field) => [field, undefined]),
)

/** An earlier release changed the level in a copy of the file: the target only describes what that copy holds. */
export function legacyLoudnessMetadata(card: AudioTrack): boolean {
  const { loudnessTargetLufs, loudnessGainDb, loudnessMeasurementMediaId, loudnessAnalysisStatus } = card
  return (
    loudnessTargetLufs !== undefined &&
    loudnessGainDb === undefined &&
    loudnessMeasurementMediaId === undefined &&
    loudnessAnalysisStatus === undefined
  )
}

/** Such a card that still names the file from which the copy was made. */
export const legacyRenderedLoudness = (card: AudioTrack): boolean =>
  legacyLoudnessMetadata(card) && card.originalMediaId !== undefined
