import type { Placement } from '#shared/show/cells/list-order'
import type { ShowView, SortMode, TextTrack } from '#shared/show/records'
import type { TrackPatch } from '../player/core/ops'
import type { CopySource, CopyTarget } from './track-copies'

/** What the operator does to the cards, categories and shows of the library. */
export interface EditingOps {
  // Arranging and copying.
  reorderProjects(sourceId: string, targetId: string, placement: Placement): void
  reorderCategories(sourceId: string, targetId: string, placement: Placement): void
  reorderOrCopyTracks(ids: readonly string[], targetId: string, placement: Placement, copy: boolean): void
  moveTrackToEmptySlot(ids: readonly string[], slot: number, copy: boolean): void
  dropTracksToSidebar(
    sourceProjectId: string,
    ids: readonly string[],
    targetProjectId: string,
    targetCategoryId: ShowView,
    copy: boolean,
  ): void
  /** Copies cards into a show, or refuses under the show lock. */
  insertTrackCopies(source: CopySource, projectId: string, target: CopyTarget): void
  copySelectedTracks(): void
  pasteCopiedTracks(): void
  duplicateSelectedTracks(): void
  setTrackSortMode(mode: SortMode): void
  compactTrackSlots(): void

  // Changing cards.
  updateTracksById(ids: readonly string[], patch: TrackPatch): void
  changeStopAfterPlaying(ids: readonly string[], on: boolean): void
  updateStageCueRange(id: string, side: 'in' | 'out', seconds: number): void

  // Text cards.
  /** Shows the card where it is written, with the focus in its text. */
  openTextCard(card: TextTrack): void

  // Markers of the waveform.
  addStageMarker(id: string, seconds: number): void
  removeStageMarker(id: string, seconds: number): void
  clearStageMarkers(id: string): void
  linkStageMarker(sourceId: string, seconds: number, targetId: string): void
  unlinkStageMarker(sourceId: string, seconds: number): void
}
