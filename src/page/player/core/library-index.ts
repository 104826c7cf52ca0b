import type { Project, Track } from '#shared/show/records'
import type { PlayerState } from './state'
import type { Store } from './store'

/** Looks up cards and shows; right at any moment, also between two steps of one change. */
export interface LibraryIndex {
  track(id: string | null | undefined): Track | undefined
  projectOf(trackId: string | null | undefined): Project | undefined
  project(id: string): Project | undefined
  activeProject(): Project | undefined
}

const indexes = new WeakMap<readonly Track[], ReadonlyMap<string, Track>>()

/** By identifier; made once for each card list. */
export function tracksById(tracks: readonly Track[]): ReadonlyMap<string, Track> {
  let index = indexes.get(tracks)
  if (!index) {
    index = new Map(tracks.map((track) => [track.id, track]))
    indexes.set(tracks, index)
  }
  return index
}

export function createLibraryIndex(store: Store<PlayerState>): LibraryIndex {
  const projectOf = (trackId: string | null | undefined) =>
    trackId ? store.get().projects.find((project) => tracksById(project.tracks).has(trackId)) : undefined
  const project = (id: string) => store.get().projects.find((other) => other.id === id)
  return {
    projectOf,
    track: (id) => (id ? tracksById(projectOf(id)?.tracks ?? []).get(id) : undefined),
    project,
    activeProject: () => project(store.get().activeProjectId),
  }
}
