import { isAudioTrack, type Project, type Track } from '../show/records'

/** A show as all its computers number it: cards and categories are named by their place in these lists. */
export interface SyncScope {
  readonly projectId: string
  readonly name: string
  /** First all music in the order of its files, then the text cards as they stand in the show. */
  readonly tracks: readonly Track[]
  readonly categories: readonly string[]
  /** The same text for the same music files, each as many times. */
  readonly canonical: string
  readonly project: Project
}

/** The file that a card was imported with, while it may play a copy. */
export const originalOf = ({ originalMediaId, mediaId }: Track): string => originalMediaId ?? mediaId ?? ''

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0)

/** None for a show whose cards name a category that it lacks. */
export function syncScope(project: Project | null | undefined): SyncScope | null {
  if (!project) return null
  const categories = project.categories.map(({ id }) => id)
  const known = new Set(['', ...categories])
  if (!project.tracks.every(({ categoryId }) => known.has(categoryId ?? ''))) return null
  const music = project.tracks
    .filter(isAudioTrack)
    .map((track) => ({ track, original: originalOf(track) }))
    .sort((a, b) => compare(a.original, b.original) || compare(a.track.id, b.track.id))
  const texts = project.tracks.filter((track) => !isAudioTrack(track))
  return {
    projectId: project.id,
    name: project.name,
    tracks: [...music.map(({ track }) => track), ...texts],
    categories,
    canonical: JSON.stringify({ version: 3, media: music.map(({ original }) => original) }),
    project,
  }
}

export const isSyncable = (track: Track) => !!track.mediaId && !!track.src && track.status === 'ready'

const identities = new WeakMap<SyncScope, string>()

/** Changes with the cards themselves, also where others with the same music take their place. */
export function syncContentIdentity(scope: SyncScope): string {
  const known = identities.get(scope)
  if (known !== undefined) return known
  const cards = scope.tracks.map((track) => [track.id, isAudioTrack(track) ? originalOf(track) : null])
  const identity = JSON.stringify([scope.projectId, cards])
  identities.set(scope, identity)
  return identity
}

const places = new WeakMap<SyncScope, ReadonlyMap<string, number>>()

/** Where each card stands. */
export function syncPlaces(scope: SyncScope): ReadonlyMap<string, number> {
  let known = places.get(scope)
  if (!known) {
    known = new Map(scope.tracks.map(({ id }, place) => [id, place]))
    places.set(scope, known)
  }
  return known
}
