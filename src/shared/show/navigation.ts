import type { AudioTrack, Project, ShowView, Track } from './records'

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

export declare function resolveShowPlaybackNavigation(request: NavigationRequest): ShowNavigationDecision
