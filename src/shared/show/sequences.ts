/*
 * Declares how sequential play is read and changed for a view of a show. The operations that
 * change something return a `Project`, and callers carry on with that result.
 */
import type { AudioTrack, Project, SequentialScope, ShowView, Track } from './records'

export declare function categorySequence(
  project: Project | null | undefined,
  view?: ShowView,
): SequentialScope | undefined
export declare function sequentialInCategory(project: Project | null | undefined, view?: ShowView): boolean
export declare function setCategorySequence(
  project: Project,
  view: ShowView,
  on: boolean,
  trackIds?: readonly string[],
): Project
export declare function sequentialAudioQueue(project: Project, view?: ShowView): AudioTrack[]
export declare function sequenceContains(project: Project, trackId: string, view?: ShowView): boolean
/**
 * The answer may be undefined as well as a list, so callers must handle both.
 */
export declare function sequenceSelection(
  project: Project,
  view: ShowView,
  selectedIds: readonly string[],
): string[] | undefined
export declare function playbackSequenceCategory(
  project: Project,
  view: ShowView,
  track: Track,
  pinned?: ShowView,
): ShowView
export declare function removeCategoryKeepingMusic(project: Project, categoryId: string): Project
