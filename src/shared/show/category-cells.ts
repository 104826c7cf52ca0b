/*
 * Declares, as signatures without bodies, the functions for cards in their categories' grids. A
 * move names its goal either as a cell number or as a neighbouring card with a placement, and
 * answers with a list.
 */
import type { Placement } from './list-order'
import type { Track } from './records'

export declare function isCategoryTrackSlot(value: unknown): value is number
export declare function compareCategorySlots(a: Pick<Track, 'slot'>, b: Pick<Track, 'slot'>): number
export declare function nextFreeSlot(tracks: readonly Track[], categoryId: string): number
export declare function normalizeTrackSlots(tracks: readonly Track[]): Track[]
export declare function insertTrackInCategory(
  tracks: readonly Track[],
  sourceId: string,
  targetId: string,
  categoryId: string,
  placement: Placement,
): Track[]
export declare function moveTrackToSlot(
  tracks: readonly Track[],
  sourceId: string,
  categoryId: string,
  slot: number,
): Track[]
