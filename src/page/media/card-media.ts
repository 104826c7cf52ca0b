import { isMediaId } from '#shared/identifiers'
import type { Track } from '#shared/show/records'

/** The stored files that cards play or were made from. */
export function mediaOf(tracks: readonly Track[]): string[] {
  return tracks.flatMap(({ mediaId, originalMediaId }) => [mediaId, originalMediaId]).filter(isMediaId)
}
