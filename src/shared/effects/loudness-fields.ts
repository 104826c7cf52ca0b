import type { AudioFields } from '#shared/show/records'

/** What a card knows of its file's loudness. All of it belongs to one file, and goes with that file. */
export const LOUDNESS_FIELDS = [
  'loudnessLufs',
  'loudnessTruePeakDb',
  'loudnessMeasurementMediaId',
  'loudnessAnalysisStatus',
  'loudnessAnalysisError',
  'loudnessMeasuredAt',
  'loudnessGainDb',
  'loudnessTargetLufs',
] as const satisfies readonly (keyof AudioFields)[]

export type LoudnessFields = Pick<AudioFields, (typeof LOUDNESS_FIELDS)[number]>

/** A patch that takes them all off a card. */
export const clearedLoudness = Object.fromEntries(
  LOUDNESS_FIELDS.map((field) => [field, undefined]),
) as Readonly<Record<(typeof LOUDNESS_FIELDS)[number], undefined>>
