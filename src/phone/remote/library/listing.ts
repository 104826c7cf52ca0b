import type { RemoteTrack } from '#shared/remote/records'
import type { HeldState } from '../state'

/** Empty for all cards, "none" for those without a category. */
export type CategoryFilter = '' | 'none' | `id:${string}`

export interface CategoryChoice {
  readonly filter: CategoryFilter
  /** Absent for the filters that are no category. */
  readonly name?: string
  readonly count: number
}

const filterOf = ({ categoryId }: RemoteTrack): CategoryFilter =>
  categoryId === null ? 'none' : `id:${categoryId}`

export function categoryChoices({
  tracks,
  categories,
}: Pick<HeldState, 'tracks' | 'categories'>): CategoryChoice[] {
  const counts = new Map<CategoryFilter, number>()
  for (const track of tracks) counts.set(filterOf(track), (counts.get(filterOf(track)) ?? 0) + 1)
  const own = categories.map(({ id, name }) => {
    const filter: CategoryFilter = `id:${id}`
    return { filter, name, count: counts.get(filter) ?? 0 }
  })
  const without = counts.get('none')
  return [
    { filter: '', count: tracks.length },
    ...own,
    ...(without ? [{ filter: 'none' as const, count: without }] : []),
  ]
}

const isPlace = (value: number | undefined): value is number => Number.isInteger(value) && value! >= 0

/**
 * The cards that a category and a search leave, in the order in which the computer shows them. The order of a
 * category counts when all its cards have one, whatever the search hides.
 */
export function listTracks(
  tracks: readonly RemoteTrack[],
  filter: CategoryFilter,
  search: string,
): readonly RemoteTrack[] {
  const scope = filter === '' ? tracks : tracks.filter((track) => filterOf(track) === filter)
  const isOrdered = filter.startsWith('id:') && scope.every(({ categoryOrder }) => isPlace(categoryOrder))
  const ordered = isOrdered ? [...scope].sort((a, b) => a.categoryOrder! - b.categoryOrder!) : scope
  const query = search.trim().toLocaleLowerCase()
  return query ? ordered.filter(({ name }) => name.toLocaleLowerCase().includes(query)) : ordered
}

/**
 * The first card from a place on that the same one still follows: by it the list holds still while others come, go
 * and move.
 */
export function steadyCard(
  before: readonly string[],
  after: readonly string[],
  from: number,
): string | undefined {
  const following = new Map(after.map((id, at) => [id, after[at + 1]]))
  return before.slice(from).find((id, at) => following.has(id) && following.get(id) === before[from + at + 1])
}
