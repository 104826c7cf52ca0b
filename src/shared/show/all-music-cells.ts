/*
 * Declares, as signatures without bodies, the functions for cards in the all-music grid. Each list
 * goes in readonly and a changed one comes back as the result, so a caller has to keep what is
 * returned.
 */
import type { Placement } from './list-order'
import type { Track } from './records'

export declare function isAllTrackSlot(value: unknown): value is number
export declare function hasAllTrackSlots(tracks: readonly Track[]): boolean
export declare function normalizeAllTrackSlots(tracks: readonly Track[], activate?: boolean): Track[]
export declare function allGridTracks(tracks: readonly Track[]): Track[]
export declare function placeAllTrackAtSlot(tracks: readonly Track[], track: Track, slot: number): Track[]
export declare function moveTrackToAllSlot(tracks: readonly Track[], id: string, slot: number): Track[]
export declare function reorderAllTracks(
  tracks: readonly Track[],
  sourceId: string,
  targetId: string,
  placement: Placement,
): Track[]
