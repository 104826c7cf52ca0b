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
