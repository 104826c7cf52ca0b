import { cueLabel } from '#shared/show/cards'
import type { Project } from '#shared/show/records'
import type { Deck } from '../../audio/decks/deck'
import type { PlaybackList } from '../core/state'

/** A standby card that sounds, and the card whose end started it. */
export interface StandbyPlaybackStatus {
  readonly id: string
  readonly trackId: string
  readonly title: string
  readonly sourceTrackId: string
  readonly sourceCategoryId: string
  readonly sourceProjectId: string
  /** False while it is paused. */
  readonly playing: boolean
}

export function standbyPlaybackStatuses(
  projects: readonly Project[],
  lists: ReadonlyMap<string, PlaybackList>,
  decks: ReadonlyMap<string, Pick<Deck, 'disposed' | 'pending' | 'audio'>>,
  playingIds: readonly string[],
  primaryIds: readonly (string | null)[],
): StandbyPlaybackStatus[] {
  return [...lists].flatMap(([id, { standbySource: source }]) => {
    const deck = decks.get(id)
    if (!source || !(playingIds.includes(id) || primaryIds.includes(id))) return []
    if (!deck || deck.disposed || deck.pending || deck.audio.ended) return []
    const project = projects.find((one) => one.id === source.projectId)
    const track = project?.tracks.find((one) => one.id === id)
    const from = project?.tracks.find((one) => one.id === source.trackId)
    const inRoom = project?.categories.some((one) => one.id === track?.categoryId && one.isStandby)
    if (!track || from?.categoryId !== source.categoryId || !inRoom) return []
    return {
      id: `standby:${source.projectId}:${id}`,
      trackId: id,
      title: cueLabel(track),
      sourceTrackId: source.trackId,
      sourceCategoryId: source.categoryId,
      sourceProjectId: source.projectId,
      playing: !deck.audio.paused,
    }
  })
}
