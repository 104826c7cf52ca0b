import type { Placement } from '#shared/show/cells/list-order'
import type { CellPlacement } from '#shared/show/places/insert'
import type { Category, Project, ShowView, SortMode, TextTrack } from '#shared/show/records'
import type { TrackPatch } from '../player/core/ops'
import type { StandbyRequest } from './standby'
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
  /** Adds one behind a card, at a cell, or at the end of the open view, and opens it. */
  addNote(afterId?: string, placement?: CellPlacement): void
  addProgram(afterId?: string, placement?: CellPlacement): void
  /** Shows the card where it is written, with the focus in its text. A running order that is open closes. */
  openTextCard(card: TextTrack): void

  // Questions about shows, categories and cards; there is one at a time.
  openProjectDialog(mode: 'create' | 'rename' | 'delete', project?: Project): void
  openCategoryDialog(mode: 'create' | 'rename' | 'delete', category?: Category): void
  requestDeleteTracks(ids: readonly string[]): void
  requestDeleteSelectedTracks(): void
  /** Cards of the open show whose file is broken. */
  requestDeleteAbnormalTracks(): void
  changeDialog(patch: { value: string } | { isStandby: boolean } | { deleteCategoryTracks: boolean }): void
  /** Does what is asked; the dialog stays open as long as that has not worked. */
  submitDialog(): Promise<void>
  closeDialog(): void
  /** Where the show goes on after these cards: asked where there are several rooms, else switched on or off. */
  requestStandbyTarget(ids: readonly string[]): void
  commitStandbyTarget(request: StandbyRequest, room: ShowView): void

  // Markers of the waveform.
  addStageMarker(id: string, seconds: number): void
  removeStageMarker(id: string, seconds: number): void
  clearStageMarkers(id: string): void
  linkStageMarker(sourceId: string, seconds: number, targetId: string): void
  unlinkStageMarker(sourceId: string, seconds: number): void
}
