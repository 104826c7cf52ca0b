import type { LoudnessFields } from '#shared/effects/loudness-fields'
import { type AudioTrack, isAudioTrack } from '#shared/show/records'
import type { Player } from '../../player/player'
import type { AudioJobs, Operation } from '../operation'
import { libraryLoudnessRows } from './plan'

const REMOVED = '曲目在操作期间已被删除或替换，请重试。'

export interface LoudnessWork {
  player: Pick<Player, 'store' | 'library' | 'env' | 'ops'>
  audio: AudioJobs
  operation: Operation
  /** Throws when the sound of cards can't be touched now. */
  requireQuiet(): void
  /** The cards that are worked on; without it all music of the library. */
  ids: readonly string[] | undefined
}

export function change(
  { player: { ops } }: LoudnessWork,
  ids: Iterable<string>,
  patchFor: (track: AudioTrack) => LoudnessFields | null,
): void {
  ops.patchTracks(ids, (track) => (isAudioTrack(track) ? patchFor(track) : null))
}

/** The card as it is now; it must still have the file with which the operation began. */
export function current({ player }: LoudnessWork, { id, mediaId }: AudioTrack): AudioTrack {
  const track = player.library.track(id)
  if (!track || !isAudioTrack(track) || track.mediaId !== mediaId) throw new Error(REMOVED)
  return track
}

export const statusOf = (track: AudioTrack) => libraryLoudnessRows([track])[0]!.status
