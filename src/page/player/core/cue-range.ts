import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'

/** A position this close before the out point counts as having reached it. */
export const CUE_END_TOLERANCE = 0.004

/** Playhead and out point brought this close together mean that the operator ended the card. */
export const MANUAL_END = 0.05

/** Too short to hear: such a card has ended wherever its media stands, never loops, and no sequence waits for it. */
export function isEmptyRange(track: Track): boolean {
  return cueEnd(track) - cueStart(track) <= CUE_END_TOLERANCE
}
