import { clamp } from '../values'
import type { Track } from './records'

type CueRange = Pick<Track, 'duration' | 'cueIn' | 'cueOut'>

const hasLength = (track: CueRange) => Number.isFinite(track.duration) && track.duration > 0

/** Where a card begins, in seconds of its file; 0 while its length is unknown. */
export function cueStart(track: CueRange): number {
  return hasLength(track) ? clamp(Number(track.cueIn) || 0, 0, track.duration) : 0
}

/** Where a card ends. An out point of 0 means the end of the file. */
export function cueEnd(track: CueRange): number {
  if (!hasLength(track)) return 0
  const out = Number(track.cueOut)
  return clamp(out > 0 ? out : track.duration, cueStart(track), track.duration)
}

/** A position this close before the out point counts as having reached it. */
export const CUE_END_TOLERANCE = 0.004

/** Too short to hear: such a card has ended wherever its media stands, never loops, and no sequence waits for it. */
export function isEmptyRange(track: CueRange): boolean {
  return cueEnd(track) - cueStart(track) <= CUE_END_TOLERANCE
}
