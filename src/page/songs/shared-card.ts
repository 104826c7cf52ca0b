import type { Track } from '#shared/show/records'
import type { SharedCard } from '#shared/songs/records'

/** What leaves the page of a card that is shared. */
export const songShareTrack = ({
  mediaId,
  originalMediaId,
  fileName,
  title,
  pitchSemitones,
  originalSrc,
  src,
  loudnessGainDb,
  loudnessTargetLufs,
  loudnessMeasurementMediaId,
}: Track): SharedCard => ({
  mediaId,
  originalMediaId,
  fileName: fileName ?? '',
  title,
  pitchSemitones,
  originalSrc,
  src,
  loudnessGainDb,
  loudnessTargetLufs,
  loudnessMeasurementMediaId,
})
