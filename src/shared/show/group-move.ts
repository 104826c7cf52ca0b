/*
 * Declares the move of several cards at once, with one target for the whole group.
 */
import type { Placement } from './list-order'
import type { Project, ShowView } from './records'

/**
 * The `never` fields keep a target from naming both an anchor and a slot.
 */
export type GroupTarget =
  | { readonly anchorId: string; readonly placement: Placement; readonly slot?: never }
  | { readonly slot: number; readonly anchorId?: never; readonly placement?: never }

export declare function moveTrackGroup(
  project: Project,
  view: ShowView,
  sourceIds: readonly string[],
  target: GroupTarget,
): Project
