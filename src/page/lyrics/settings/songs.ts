import { type AudioTrack, isAudioTrack, type Project } from '#shared/show/records'

/** A music card with the show that holds it. */
export interface Song {
  /** Names card and show together. */
  readonly key: string
  readonly card: AudioTrack
  readonly projectId: string
  readonly projectName: string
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

const known = new WeakMap<AudioTrack, Song>()

/** The same record as long as nothing that is shown of it changes: cards change all the time while a show runs. */
function songOf(card: AudioTrack, { id: projectId, name: projectName }: Project, category: string): Song {
  const song = known.get(card)
  if (song?.projectId === projectId && song.projectName === projectName && song.category === category)
    return song
  const fresh = { key: JSON.stringify([projectId, card.id]), card, projectId, projectName, category }
  known.set(card, fresh)
  return fresh
}

/** Every music card of every show. */
export function songsOf(projects: readonly Project[]): readonly Song[] {
  return projects.flatMap((project) => {
    const names = new Map(project.categories.map(({ id, name }) => [id, name]))
    return project.tracks
      .filter(isAudioTrack)
      .map((card) => songOf(card, project, names.get(card.categoryId) ?? ''))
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
  return songs.filter(({ projectId, card }) => {
    if (project !== '' && projectId !== project) return false
    if (category !== '' && categoryValue(projectId, card.categoryId) !== category) return false
    if (link !== 'all' && (card.lyrics !== undefined) !== (link === 'matched')) return false
    const names = `${card.title} ${card.fileName} ${card.note ?? ''}`
    return wanted === '' || names.toLowerCase().includes(wanted)
  })
}
