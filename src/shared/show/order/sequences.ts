import { patched } from '../../values'
import {
  type AudioTrack,
  isAudioTrack,
  type Project,
  type SequentialScope,
  type ShowView,
  type Track,
} from '../records'
import { navigationAudioQueue } from './order'

const primaryView = (project: Project): ShowView => project.sequentialCategoryId ?? null

const scopeOf = (categoryId: ShowView, trackIds: readonly string[] | undefined): SequentialScope =>
  Array.isArray(trackIds) ? { categoryId, trackIds } : { categoryId }

/** The view's sequential play, or nothing when it has none. */
export function categorySequence(
  project: Project | null | undefined,
  view: ShowView = null,
): SequentialScope | undefined {
  if (!project) return undefined
  if (view !== primaryView(project)) {
    return project.sequentialScopes?.find(({ categoryId }) => categoryId === view)
  }
  return project.sequential ? scopeOf(view, project.sequentialTrackIds) : undefined
}

export function sequentialInCategory(project: Project | null | undefined, view: ShowView = null): boolean {
  return categorySequence(project, view) !== undefined
}

/** Makes the view the primary one, switched on or off; the primary view before it plays on as a further one. */
export function setCategorySequence(
  project: Project,
  view: ShowView,
  on: boolean,
  trackIds?: readonly string[],
): Project {
  const primary = primaryView(project)
  const others = (project.sequentialScopes ?? []).filter(
    ({ categoryId }) => categoryId !== view && categoryId !== primary,
  )
  const left = primary === view ? undefined : categorySequence(project, primary)
  const scopes = left ? [...others, left] : others
  return patched(project, {
    sequential: on,
    sequentialCategoryId: view,
    sequentialTrackIds: on ? trackIds : undefined,
    sequentialScopes: scopes.length > 0 || project.sequentialScopes ? scopes : undefined,
  })
}

/** The cards of a view's sequential play in the order of the view. */
export function sequentialAudioQueue(project: Project, view: ShowView = primaryView(project)): AudioTrack[] {
  const queue = navigationAudioQueue(project, view)
  const trackIds = categorySequence(project, view)?.trackIds
  if (!trackIds) return queue
  const members = new Set(trackIds)
  return queue.filter(({ id }) => members.has(id))
}

export function sequenceContains(
  project: Project,
  trackId: string,
  view: ShowView = primaryView(project),
): boolean {
  return (
    sequentialInCategory(project, view) &&
    sequentialAudioQueue(project, view).some(({ id }) => id === trackId)
  )
}

/** The subset that a selection stands for; fewer than two cards mean the whole view. */
export function sequenceSelection(
  project: Project,
  view: ShowView,
  selectedIds: readonly string[],
): string[] | undefined {
  const selected = new Set(selectedIds)
  const ids = navigationAudioQueue(project, view).flatMap(({ id }) => (selected.has(id) ? [id] : []))
  return ids.length >= 2 ? ids : undefined
}

/** The view whose sequential play a started card belongs to. */
export function playbackSequenceCategory(
  project: Project,
  view: ShowView,
  track: Track,
  pinned?: ShowView,
): ShowView {
  if (pinned !== undefined) return pinned
  const ownOnly =
    view === null && !sequentialInCategory(project, null) && sequentialInCategory(project, track.categoryId)
  return ownOnly ? track.categoryId : view
}

/** The show without the category. Its cards stay, in no category and still at their all-music cells. */
export function removeCategoryKeepingMusic(project: Project, categoryId: string): Project {
  if (!project.categories.some(({ id }) => id === categoryId)) return project
  const tracks = project.tracks.map((track) => {
    const card =
      track.categoryId === categoryId ? patched<Track>(track, { categoryId: '', slot: undefined }) : track
    return isAudioTrack(card) && card.standbyCategoryId === categoryId
      ? patched<AudioTrack>(card, { jumpToStandby: false, standbyCategoryId: undefined })
      : card
  })
  const removed: Project = {
    ...project,
    categories: project.categories.filter(({ id }) => id !== categoryId),
    tracks,
  }
  const scopes = project.sequentialScopes?.filter((scope) => scope.categoryId !== categoryId)
  if (primaryView(project) !== categoryId) return patched(removed, { sequentialScopes: scopes })
  const allMusic = scopes?.find((scope) => scope.categoryId === null)
  return patched(removed, {
    sequential: allMusic !== undefined,
    sequentialCategoryId: null,
    sequentialTrackIds: allMusic?.trackIds,
    sequentialScopes: scopes?.filter((scope) => scope !== allMusic),
  })
}
