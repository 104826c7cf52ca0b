import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { Track } from '#shared/show/records'
import type { StandbyPlaybackStatus } from '../../player/order/standby-status'

/**
 * One cell of the grid or row of the list, in the order in which they are drawn. `baseIndex` counts cards and
 * gaps alone: a standby tile shifts what is drawn and never where a drop lands.
 */
export type LibraryDisplayEntry =
  | { readonly kind: 'track'; readonly track: Track; readonly baseIndex: number }
  | { readonly kind: 'empty'; readonly baseIndex: number }
  | { readonly kind: 'standby'; readonly status: StandbyPlaybackStatus }

interface View {
  readonly visible: readonly Track[]
  readonly projectId: string | undefined
  readonly categoryId: string | null
  readonly search: string
}

/** The standby songs whose tiles stand in this view: only beside the card that they come from. */
export function visibleStandbyStatuses(
  statuses: readonly StandbyPlaybackStatus[],
  { visible, projectId, categoryId, search }: View,
): readonly StandbyPlaybackStatus[] {
  if (statuses.length === 0 || !projectId || search.trim() !== '') return []
  const cards = new Set(visible.map(({ id }) => id))
  const shown = new Map<string, StandbyPlaybackStatus>()
  for (const status of statuses) {
    const here =
      status.sourceProjectId === projectId &&
      (categoryId === null || status.sourceCategoryId === categoryId) &&
      cards.has(status.sourceTrackId)
    if (here && !shown.has(status.trackId)) shown.set(status.trackId, status)
  }
  return [...shown.values()]
}

export function libraryDisplayEntries(
  cells: readonly (Track | null)[],
  statuses: readonly StandbyPlaybackStatus[],
  placement: UiPreferences['standbyStatusPlacement'],
): LibraryDisplayEntry[] {
  const last = cells.findLastIndex((cell) => cell !== null)
  return cells.flatMap((track, baseIndex): LibraryDisplayEntry[] => {
    const entry: LibraryDisplayEntry = track
      ? { kind: 'track', track, baseIndex }
      : { kind: 'empty', baseIndex }
    if (statuses.length === 0) return [entry]
    const here =
      placement === 'category-end'
        ? baseIndex === last
          ? statuses
          : []
        : statuses.filter((status) => status.sourceTrackId === track?.id)
    return [entry, ...here.map((status) => ({ kind: 'standby' as const, status }))]
  })
}

/** The card's place among the entries, or -1. */
export function displayTrackIndex(entries: readonly LibraryDisplayEntry[], id: string): number {
  return entries.findIndex((entry) => entry.kind === 'track' && entry.track.id === id)
}

/** The cards from `start` up to `end`. */
export function displayTrackIds(
  entries: readonly LibraryDisplayEntry[],
  start: number,
  end: number,
): string[] {
  return entries.slice(start, end).flatMap((entry) => (entry.kind === 'track' ? entry.track.id : []))
}
