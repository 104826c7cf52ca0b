import { type AudioTrack, isAudioTrack, type Project, type ShowView, type Track } from '../records'
import { navigationAudioQueue } from './order'

export interface NavigationScope {
  readonly projectId: string
  readonly categoryId: ShowView
}

export interface NavigationPosition extends NavigationScope {
  readonly trackId: string
}

export type NavigationDirection = 1 | -1

/** A card whose start failed or was not ready, to be tried again in the same direction. */
export interface NavigationRetry extends NavigationPosition {
  readonly direction: NavigationDirection
}

export interface NavigationRequest {
  readonly projects: readonly Project[]
  /** The committed position of the output route. */
  readonly anchor?: NavigationPosition | null | undefined
  /** The position of a start still under way. */
  readonly pending?: NavigationPosition | null | undefined
  readonly retry?: NavigationRetry | null | undefined
  readonly selectedId?: string | null | undefined
  /** The view to use when there is no position. */
  readonly initialScope?: NavigationScope | null | undefined
  readonly direction: NavigationDirection
  /** The route's sounding card, or the card of the pending start. */
  readonly currentTrackId?: string | null | undefined
  /** Nothing was selected since the position was recorded. */
  readonly selectedIsProgress: boolean
  /** True for the cards that play on this route. */
  readonly accepts: (track: Track) => boolean
  /** Whoever starts the card hears it. */
  readonly canPlay: (track: Track) => boolean
}

export type ShowNavigationDecision =
  | {
      readonly state: 'ready'
      readonly track: AudioTrack
      readonly scope: NavigationScope
      readonly reason?: never
    }
  | {
      readonly state: 'unready'
      readonly track: AudioTrack
      readonly scope: NavigationScope
      readonly reason?: never
    }
  | {
      readonly state: 'unready'
      readonly track?: never
      readonly scope: NavigationScope
      readonly reason: 'source-missing' | 'target-missing' | 'anchor-missing'
    }
  | {
      readonly state: 'end'
      readonly track?: never
      readonly scope: NavigationScope
      readonly reason?: never
    }
  | {
      readonly state: 'empty'
      readonly track?: never
      readonly scope?: NavigationScope
      readonly reason?: never
    }

const isScopeOf = (scope: NavigationScope, project: Project, track: Track) =>
  scope.projectId === project.id && (scope.categoryId === null || scope.categoryId === track.categoryId)

/** The operator's selection, when it has a say in what comes next. */
function selectedCue(request: NavigationRequest) {
  const { projects, selectedId, initialScope, direction, accepts } = request
  if (direction !== 1 || !selectedId) return null
  const project = projects.find(({ tracks }) => tracks.some(({ id }) => id === selectedId))
  const track = project?.tracks.find(({ id }) => id === selectedId)
  if (!project || !track || !isAudioTrack(track) || !accepts(track)) return null
  const categoryId =
    initialScope && isScopeOf(initialScope, project, track) ? initialScope.categoryId : track.categoryId
  return { track, trackId: track.id, scope: { projectId: project.id, categoryId } }
}

/**
 * The one decision behind every next and previous command of an output route. A card that isn't ready is
 * answered as such and never skipped: jumping over a song that is still being checked would play the wrong
 * one to a full hall.
 */
export function resolveShowPlaybackNavigation(request: NavigationRequest): ShowNavigationDecision {
  const { projects, anchor, pending, selectedId, initialScope, direction, currentTrackId, accepts } = request
  const startOf = (track: AudioTrack, scope: NavigationScope): ShowNavigationDecision => ({
    state: request.canPlay(track) ? 'ready' : 'unready',
    track,
    scope,
  })
  const retry = request.retry?.direction === direction ? request.retry : null
  let position: NavigationPosition | null = pending ?? retry ?? anchor ?? null

  const selected = selectedCue(request)
  const plays = selected !== null && selected.trackId === currentTrackId
  const isProgress =
    selected !== null && request.selectedIsProgress && selected.trackId === (pending ?? anchor)?.trackId
  if (selected && !plays && !isProgress) return startOf(selected.track, selected.scope)
  if (selected && plays) {
    const { trackId, scope } = selected
    position = [pending, anchor].find((known) => known?.trackId === trackId) ?? { ...scope, trackId }
  }

  const scope = position ?? initialScope
  if (!scope) return { state: 'empty' }
  const project = projects.find(({ id }) => id === scope.projectId)
  const hasView = scope.categoryId === null || project?.categories.some(({ id }) => id === scope.categoryId)
  if (!project || !hasView) {
    return position ? { state: 'unready', reason: 'source-missing', scope } : { state: 'empty', scope }
  }

  const queue = navigationAudioQueue(project, scope.categoryId).filter(accepts)
  if (retry && !pending && !(plays && !isProgress)) {
    const retried = queue.find(({ id }) => id === retry.trackId)
    return retried ? startOf(retried, scope) : { state: 'unready', reason: 'target-missing', scope }
  }
  if (position) {
    const { trackId } = position
    const current = queue.findIndex(({ id }) => id === trackId)
    if (current < 0) return { state: 'unready', reason: 'anchor-missing', scope }
    const next = queue[current + direction]
    return next ? startOf(next, scope) : { state: 'end', scope }
  }
  const first = queue.find(({ id }) => id === selectedId) ?? queue[0]
  return first ? startOf(first, scope) : { state: 'empty', scope }
}
