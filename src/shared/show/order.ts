/*
 * Declares the signatures for listing, queueing, searching and selecting the cards of a show,
 * along with the label for cards of no category.
 */
import type { AudioTrack, Project, ShowView, Track } from './records'

/** Shown for a card of no category. */
export const UNCATEGORIZED = '未分类'

/**
 * Carries the names beside the card, so a hit can be displayed without another lookup.
 */
export interface CueSearchHit {
  readonly track: Track
  readonly projectId: string
  readonly projectName: string
  readonly categoryName: string
}

export declare function categoryItems(project: Project, view: ShowView): Track[]
export declare function categoryAudioQueue(project: Project, view: ShowView): AudioTrack[]
export declare function navigationAudioQueue(project: Project, view: ShowView): AudioTrack[]
export declare function searchAllCues(projects: readonly Project[], query: string): CueSearchHit[]
export declare function selectionForProject(
  projects: readonly Project[],
  ids: readonly string[],
  projectId: string,
): string[]
/**
 * Callers have to handle null.
 */
export declare function musicControlTarget(
  tracks: readonly Track[],
  selectedId: string | null | undefined,
): AudioTrack | null
