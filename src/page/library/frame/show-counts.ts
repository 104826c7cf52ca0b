/*
 * Works out the small facts shown beside shows and categories: a monogram, where music plays out
 * of view, and how much music there is. All of it is computed from the arguments, without shared
 * state.
 */
import { isAudioTrack, type Project, type ShowView, type Track } from '#shared/show/records'

/** The first character of a name, whole, for shows that are seen from afar. */
export function projectMonogram(name: string): string {
  // Destructuring a string goes by code points, so an emoji made of a surrogate pair isn't halved.
  // A blank name gives '·'.
  const [first = '·'] = name.trim()
  return first.toUpperCase()
}

/** Where music sounds that the library doesn't show. */
export function playbackLocations(
  projects: readonly Project[],
  playingIds: readonly string[],
  activeProjectId: string,
  activeCategoryId: ShowView,
): { projects: ReadonlySet<string>; categories: ReadonlySet<string> } {
  const playing = new Set(playingIds)
  const places = { projects: new Set<string>(), categories: new Set<string>() }
  if (playing.size === 0) return places
  for (const { id, tracks } of projects) {
    for (const track of tracks) {
      if (!playing.has(track.id) || !isAudioTrack(track)) continue
      const here = id === activeProjectId
      // With all music on view, nothing in the open show counts as hidden.
      if (here && (activeCategoryId === null || track.categoryId === activeCategoryId)) continue
      places.projects.add(id)
      if (here) places.categories.add(track.categoryId)
    }
  }
  return places
}

export interface Count {
  music: number
  failed: number
}

export const NONE: Count = { music: 0, failed: 0 }

export function countMusic(
  tracks: readonly Track[],
  keyOf: (track: Track) => string,
): ReadonlyMap<string, Count> {
  const counts = new Map<string, Count>()
  for (const track of tracks) {
    if (!isAudioTrack(track)) continue
    const { music, failed } = counts.get(keyOf(track)) ?? NONE
    // A failed track counts in both: three tracks, one failed, give { music: 3, failed: 1 }.
    counts.set(keyOf(track), { music: music + 1, failed: failed + (track.status === 'error' ? 1 : 0) })
  }
  return counts
}
