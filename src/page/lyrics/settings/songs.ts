import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'

/** A music card with the show that holds it. */
export interface Song {
  /** Names card and show together. */
  readonly key: string
  readonly project: Project
  readonly card: AudioTrack
  /** Empty for a card in no category. */
  readonly category: string
}

export const LINK_STATES = { all: '所有音乐', matched: '已关联歌词', unmatched: '未关联歌词' } as const
export type LinkState = keyof typeof LINK_STATES

export interface SongFilter {
  /** The identifier of a show; empty for all. */
  readonly project: string
  /** As `categoryValue` answers it; empty for all. */
  readonly category: string
  readonly link: LinkState
  readonly search: string
}

/** Categories are named by their show too, since all shows can be listed at once. */
export const categoryValue = (projectId: string, categoryId: string) =>
  JSON.stringify([projectId, categoryId])

export const songName = ({ note, title }: AudioTrack) => note?.trim() || title

const songsOfProject = new WeakMap<Project, readonly Song[]>()

/** Every music card of every show. A show that has not changed answers the same records. */
export function songsOf(projects: readonly Project[]): readonly Song[] {
  return projects.flatMap((project) => {
    let songs = songsOfProject.get(project)
    if (!songs) {
      const names = new Map(project.categories.map(({ id, name }) => [id, name]))
      songs = project.tracks.filter(isAudioTrack).map((card) => ({
        key: JSON.stringify([project.id, card.id]),
        project,
        card,
        category: names.get(card.categoryId) ?? '',
      }))
      songsOfProject.set(project, songs)
    }
    return songs
  })
}

/** The filter without a show or category that exists no longer. */
export function soundFilter(filter: SongFilter, projects: readonly Project[]): SongFilter {
  const project = projects.some(({ id }) => id === filter.project) ? filter.project : ''
  const offered = projects
    .filter(({ id }) => project === '' || id === project)
    .flatMap(({ id, categories }) => categories.map((category) => categoryValue(id, category.id)))
  const category = offered.includes(filter.category) ? filter.category : ''
  return project === filter.project && category === filter.category
    ? filter
    : { ...filter, project, category }
}

export function visibleSongs(
  songs: readonly Song[],
  { project, category, link, search }: SongFilter,
): readonly Song[] {
  const wanted = search.trim().toLowerCase()
  return songs.filter(({ project: { id }, card }) => {
    if (project !== '' && id !== project) return false
    if (category !== '' && categoryValue(id, card.categoryId) !== category) return false
    if (link !== 'all' && (card.lyrics !== undefined) !== (link === 'matched')) return false
    const names = `${card.title} ${card.fileName} ${card.note ?? ''}`
    return wanted === '' || names.toLowerCase().includes(wanted)
  })
}
