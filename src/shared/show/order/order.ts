import { cueNameCollator } from '../../text/collator'
import { allGridTracks } from '../cells/all-music-cells'
import { compareCategorySlots } from '../cells/category-cells'
import {
  type AudioTrack,
  isAudioTrack,
  type Project,
  type ShowView,
  type SortMode,
  type Track,
} from '../records'

/** Stands for the category of a card that has none. */
export const UNCATEGORIZED = '未分类'

type Compare = (a: Track, b: Track) => number

const ASCENDING: { readonly [Key in 'name' | 'import' | 'duration']: Compare } = {
  name: (a, b) => cueNameCollator.compare(a.fileName, b.fileName),
  import: (a, b) => (a.importedAt ?? 0) - (b.importedAt ?? 0),
  duration: (a, b) => a.duration - b.duration,
}

export function sortModeOf(project: Project): SortMode {
  return project.sortMode ?? 'manual'
}

/** All cards of a view, text cards included, as its sort mode shows them. */
export function categoryItems(project: Project, view: ShowView): Track[] {
  const cards = project.tracks.filter((track) => view === null || track.categoryId === view)
  const mode = sortModeOf(project)
  if (mode === 'manual') return view === null ? cards : cards.sort(compareCategorySlots)
  const [key, direction] = mode.split('-') as [keyof typeof ASCENDING, 'asc' | 'desc']
  cards.sort(ASCENDING[key])
  // Turned round as a whole, equal cards too: the list reads exactly backwards.
  return direction === 'desc' ? cards.reverse() : cards
}

export function categoryAudioQueue(project: Project, view: ShowView): AudioTrack[] {
  return categoryItems(project, view).filter(isAudioTrack)
}

interface QueueCache {
  readonly tracks: Project['tracks']
  readonly mode: SortMode
  readonly queues: Map<ShowView, readonly AudioTrack[]>
}

const MAX_CACHED_VIEWS = 64
const navigationOrders = new WeakMap<Project, QueueCache>()

function cachedQueues(project: Project): QueueCache['queues'] {
  const mode = sortModeOf(project)
  const cache = navigationOrders.get(project)
  if (cache && cache.tracks === project.tracks && cache.mode === mode) return cache.queues
  const queues: QueueCache['queues'] = new Map()
  navigationOrders.set(project, { tracks: project.tracks, mode, queues })
  return queues
}

/**
 * The music cards of a view in the order in which they are played. Previews of the next card ask for it all
 * the time, so it is built once for each show record; the answer is the caller's own list.
 */
export function navigationAudioQueue(project: Project, view: ShowView): AudioTrack[] {
  const queues = cachedQueues(project)
  const known = queues.get(view)
  if (known) return [...known]
  const inGrid = view === null && sortModeOf(project) === 'manual'
  const queue = inGrid
    ? allGridTracks(project.tracks).filter(isAudioTrack)
    : categoryAudioQueue(project, view)
  const [oldest] = queues.keys()
  if (queues.size >= MAX_CACHED_VIEWS && oldest !== undefined) queues.delete(oldest)
  queues.set(view, queue)
  return [...queue]
}

export interface CueSearchHit {
  readonly track: Track
  readonly projectId: string
  readonly projectName: string
  readonly categoryName: string
}

export function searchAllCues(projects: readonly Project[], query: string): CueSearchHit[] {
  const wanted = query.trim().toLocaleLowerCase()
  if (wanted === '') return []
  return projects.flatMap((project) => {
    const names = new Map(project.categories.map(({ id, name }) => [id, name]))
    const matches = ({ title, fileName, note, noteText }: Track) =>
      [title, fileName, note, noteText].some((text) => text?.toLocaleLowerCase().includes(wanted))
    return project.tracks.filter(matches).map((track) => ({
      track,
      projectId: project.id,
      projectName: project.name,
      categoryName: names.get(track.categoryId) ?? UNCATEGORIZED,
    }))
  })
}

/** The identifiers that name cards of this show, each once. */
export function selectionForProject(
  projects: readonly Project[],
  ids: readonly string[],
  projectId: string,
): string[] {
  const members = new Set(projects.find(({ id }) => id === projectId)?.tracks.map(({ id }) => id))
  return [...new Set(ids)].filter((id) => members.has(id))
}

/** The music card that a controller's command acts on: the selected one, or the nearest, first behind it. */
export function musicControlTarget(
  tracks: readonly Track[],
  selectedId: string | null | undefined,
): AudioTrack | null {
  const selected = Math.max(
    0,
    tracks.findIndex(({ id }) => id === selectedId),
  )
  return tracks.slice(selected).find(isAudioTrack) ?? tracks.slice(0, selected).findLast(isAudioTrack) ?? null
}
