import { normalizeStandbyTarget } from '../cards'
import { type AudioTrack, isAudioTrack, type Project, type Track } from '../records'
import { categoryAudioQueue } from './order'

/** The standby room that a card goes on to, or null. */
export function standbyCategoryFor(project: Project, track: Track): string | null {
  if (!isAudioTrack(track) || track.jumpToStandby !== true) return null
  return normalizeStandbyTarget(track, project.categories).standbyCategoryId ?? null
}

/** Its file is proven to play. Whether somebody may start the card is the Player's to say: `ops.canPlay`. */
export function isPlayable(track: Track): boolean {
  return track.status === 'ready' && Boolean(track.src)
}

/** As far as anybody knows. After a start, cards wait for their check until their show is opened. */
export const willPlay = (track: Track): boolean =>
  isPlayable(track) || (track.status === 'checking' && !track.error)

/** The card to start after one has ended by itself. */
export function standbyAfter(
  project: Project,
  finished: Track,
  canPlay: (track: Track) => boolean,
): AudioTrack | null {
  if (finished.loop) return null
  const room = standbyCategoryFor(project, finished)
  if (room === null || room === finished.categoryId) return null
  return categoryAudioQueue(project, room).find(canPlay) ?? null
}
