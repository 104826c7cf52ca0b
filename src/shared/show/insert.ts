import type { Project, Track } from './records'

/** An exact cell of a category's grid or of the all-music grid. */
export interface CellPlacement {
  readonly scope: 'category' | 'all'
  readonly slot: number
}

export declare function insertCueNote(
  project: Project,
  track: Track,
  anchorId: string | null,
  placement?: CellPlacement,
): Project
