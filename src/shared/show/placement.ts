import type { Placement } from './list-order'
import type { Category, Project, Track } from './records'

/** Where new cards land; without an anchor and a cell, at the end of the category. */
export interface PlacementTarget {
  readonly projectId: string
  readonly categoryId: string
  /** The grid that `anchorId` and `slot` speak of. */
  readonly scope: 'category' | 'all'
  readonly anchorId?: string | undefined
  readonly placement?: Placement | undefined
  readonly slot?: number | undefined
}

export interface CopyPlacement {
  readonly kind: 'duplicate' | 'paste'
  /** The view in which the command was given. */
  readonly scope: 'category' | 'all'
  /** Paste only: the card after which the copies go. */
  readonly anchorId?: string | undefined
}

/** A prepared copy with its new identifier, and the card it was made from. */
export interface TrackCopy {
  readonly sourceId: string
  readonly track: Track
}

export interface CopiedTracks {
  readonly kind: 'tracks'
  /** Absent when no show owns the cards. */
  readonly sourceProjectId?: string | undefined
  readonly category?: never
  readonly tracks: readonly Track[]
}

export interface CopiedCategory {
  readonly kind: 'category'
  readonly sourceProjectId: string
  readonly category: Category
  readonly tracks: readonly Track[]
}

export type CueClipboard = CopiedTracks | CopiedCategory

export declare function insertImportedTracks(
  project: Project,
  incoming: readonly Track[],
  target: PlacementTarget,
): Project
export declare function tailSlot(project: Project, categoryId: string, scope: 'category' | 'all'): number
export declare function placeTrackCopies(
  project: Project,
  copies: readonly TrackCopy[],
  placement: CopyPlacement,
): Project
export declare function snapshotTracks(tracks: readonly Track[], source?: Project): Track[]
export declare function remapStandbyTarget(
  track: Track,
  sourceProjectId: string | null | undefined,
  destination: Pick<Project, 'id' | 'categories'>,
  categoryIds?: ReadonlyMap<string, string>,
): Track
export declare function pasteCategory(
  project: Project,
  clipboard: CopiedCategory,
  newId?: (prefix: string) => string,
  now?: number,
): Project
