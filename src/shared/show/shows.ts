import { isRecord, patched } from '../values'
import { categoryPalette } from './card-fields'
import { makeId, normalizeNoteTrack, normalizeStandbyTargetIds, standbyRooms } from './cards'
import {
  type Category,
  isAudioTrack,
  type Project,
  type SequentialScope,
  type ShowView,
  type Track,
} from './records'

export function makeCategory(name: string, index = 0): Category {
  return { id: makeId('category'), name, color: categoryPalette[index % categoryPalette.length]! }
}

/** What the operator finds at the first start. */
export function makeInitialProject(): Project {
  return {
    id: 'project-default',
    name: '我的演出',
    categories: ['开场音乐', '演出伴奏', '主持音乐', '结束音乐'].map(makeCategory),
    tracks: [],
    sequential: false,
    sortMode: 'manual',
  }
}

/** The usable entries of a list of further views with sequential play, one for each view at most. */
function normalizeSequentialScopes(
  scopes: unknown,
  categories: readonly Category[],
  tracks: readonly Track[],
  primary: ShowView,
): SequentialScope[] {
  // A list that can't be of this show is dropped whole: cutting it would keep views at random.
  if (!Array.isArray(scopes) || scopes.length === 0 || scopes.length > categories.length + 1) return []
  const available = new Set<unknown>([null, ...categories.map(({ id }) => id)])
  available.delete(primary)
  const owners = new Map(tracks.filter(isAudioTrack).map((track) => [track.id, track.categoryId]))
  const kept: SequentialScope[] = []
  for (const scope of scopes) {
    if (!isRecord(scope) || !available.has(scope.categoryId)) continue
    const categoryId = scope.categoryId as ShowView
    if (scope.trackIds === undefined) {
      kept.push({ categoryId })
    } else {
      if (!Array.isArray(scope.trackIds)) continue
      const members = scope.trackIds.filter(
        (id) => owners.has(id) && (categoryId === null || owners.get(id) === categoryId),
      )
      if (members.length === 0) continue
      kept.push({ categoryId, trackIds: [...new Set(members)] })
    }
    available.delete(categoryId)
  }
  return kept
}

/** A copy of the show whose sequential play names only views and cards that it has. */
export function normalizeProjectSequence(project: Project): Project {
  const { categories, tracks, sequentialCategoryId: stored, sequentialTrackIds, sequentialScopes } = project
  const primary = stored && categories.some(({ id }) => id === stored) ? stored : null
  const repaired: { -readonly [Field in keyof Project]: Project[Field] } = { ...project }
  if (stored !== undefined) repaired.sequentialCategoryId = primary
  if (sequentialScopes !== undefined) {
    repaired.sequentialScopes = normalizeSequentialScopes(sequentialScopes, categories, tracks, primary)
  }
  if (!Array.isArray(sequentialTrackIds)) return repaired
  const members = new Set<unknown>()
  for (const track of tracks) {
    // A subset of a category that is gone leaves no card, rather than becoming one of all music.
    if (isAudioTrack(track) && (!stored || track.categoryId === primary)) members.add(track.id)
  }
  const trackIds = [...new Set(sequentialTrackIds.filter((id) => members.has(id)))]
  return patched<Project>(
    repaired,
    trackIds.length > 0
      ? { sequentialTrackIds: trackIds }
      : { sequential: false, sequentialTrackIds: undefined },
  )
}

/** A copy of the show with its sequential play, its cards and their standby rooms repaired. */
export function normalizeCueProject(project: Project): Project {
  const rooms = standbyRooms(project.categories)
  const tracks = project.tracks.map((track) => {
    const card = normalizeNoteTrack(track)
    return isAudioTrack(card) ? normalizeStandbyTargetIds(card, rooms) : card
  })
  return { ...normalizeProjectSequence(project), tracks }
}
