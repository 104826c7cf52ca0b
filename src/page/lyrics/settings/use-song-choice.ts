import { useDeferredValue, useMemo, useState } from 'react'
import type { Project } from '#shared/show/records'
import { usePlayerState } from '../../player/use-player'
import { categoryValue, type Song, type SongFilter, soundFilter, visibleSongs } from './songs'

export interface SongChoice {
  readonly projects: readonly Project[]
  readonly filter: SongFilter
  setFilter(patch: Partial<SongFilter>): void
  readonly visible: readonly Song[]
  /** What `visible` was searched for. */
  readonly searched: string
  /** The chosen song, or the first one while that can't be seen. */
  readonly selected: Song | undefined
  select(key: string): void
  /** Another text for every other view of the page. */
  readonly scopeKey: string
}

/** Which songs are listed, and which of them is being worked on. It begins with what the main window shows. */
export function useSongChoice(songs: readonly Song[]): SongChoice {
  const projects = usePlayerState((state) => state.projects)
  const activeProject = usePlayerState((state) => state.activeProjectId)
  const activeCategory = usePlayerState((state) => state.activeCategoryId)
  const [wanted, setWanted] = useState<SongFilter>(() => ({
    project: activeProject,
    category: activeCategory === null ? '' : categoryValue(activeProject, activeCategory),
    link: 'all',
    search: '',
  }))
  const [key, select] = useState('')
  const filter = soundFilter(wanted, projects)
  // Thousands of songs may be listed: the letters that are typed don't wait for them.
  const search = useDeferredValue(filter.search)
  const { project, category, link } = filter
  const visible = useMemo(
    () => visibleSongs(songs, { project, category, link, search }),
    [songs, project, category, link, search],
  )
  return {
    scopeKey: JSON.stringify([activeProject, activeCategory, project, category, link, filter.search]),
    projects,
    filter,
    setFilter: (patch) => setWanted({ ...filter, ...patch }),
    visible,
    searched: search,
    selected: visible.find((song) => song.key === key) ?? visible[0],
    select,
  }
}
