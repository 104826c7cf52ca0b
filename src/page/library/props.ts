import type { ReactNode } from 'react'
import type { UiPreferences } from '#shared/preferences/ui-preferences'
import type { Placement } from '#shared/show/cells/list-order'
import type { Project, ShowView, SortMode, Track } from '#shared/show/records'
import type { MarkerLinkSource } from '../player/commands/display'
import type { TrackPatch } from '../player/core/ops'
import type { Reveal } from '../player/core/state'
import type { StandbyPlaybackStatus } from '../player/order/standby-status'
import type { SourceLabel } from './cards/card-state'

/** The cell that a new text card is meant for. */
export interface CellPlacement {
  readonly scope: 'category' | 'all'
  readonly slot: number
}

/** What the library shows. It changes nothing itself. */
export interface LibraryData {
  activeProject: Project | undefined
  /** Null is the view of all the show's music. */
  activeCategoryId: ShowView
  activeCategoryName: string
  /** Grows with every choice of a category, of the same one too. */
  categoryActivationSerial?: number
  /** The cards to show, in their order. */
  visible: readonly Track[]
  search: string
  sortMode: SortMode
  columns: number
  gridRows: number
  showLocked: boolean
  platform?: string
  selectedIds: readonly string[]
  primarySelectedId: string | null
  playingIds: readonly string[]
  startingIds: readonly string[]
  primaryPlayingId: string | null
  /** The card for the ears that the transport shows. */
  primaryMonitorId?: string | null
  pendingNavigationId?: string | null
  navigationFailureReveal?: Reveal | null
  /** Asks for a card to be shown and focused. */
  revealTrack: Reveal | null
  /** This computer follows another one: the list keeps its selection in view. */
  followSelection?: boolean
  /** What locks the show is another computer. */
  lockedByHost?: boolean
  playbackFailures: ReadonlyMap<string, string>
  preparingTrackId?: string | undefined
  canPrepareTrack: (id: string) => boolean
  monitorEnabled?: boolean
  monitorPendingIds: readonly string[]
  stopAfterPlayingIds: readonly string[]
  stopAfterPlayingDisabled?: boolean
  stageAssistantEditingDisabled?: boolean
  hasStandby?: boolean
  standbyStatuses?: readonly StandbyPlaybackStatus[]
  standbyStatusPlacement?: UiPreferences['standbyStatusPlacement']
  markerLinkSources: ReadonlyMap<string, readonly MarkerLinkSource[]>
  /** Only while a search is shown. */
  sourceLabels?: ReadonlyMap<string, SourceLabel> | undefined
  abnormalCount?: number
  cleanupDisabled?: boolean
  inboxCount?: number
  sequentialPlay: boolean
  /** The sequence covers a few cards of the view only. */
  sequentialPartial: boolean
  sequentialScopeName?: string | undefined
  canCopy: boolean
  copyingCategory: boolean
  canPaste: boolean
  /** What the operator should know while looking at the cards. */
  /** Stands above the cards. */
  rows?: ReactNode
  feedback?: ReactNode
  /** What comes and goes: it lies over the cards, and none of them moves. */
  news?: ReactNode
}

/** What the library asks for. Where something is absent, so is its control. */
export interface LibraryEvents {
  onSearch: (text: string) => void
  onImport?: (() => void) | undefined
  onSongReceive?: ((inboxOnly?: boolean) => void) | undefined
  onSongShare?: ((tracks: readonly Track[]) => void) | undefined
  onAddNote?: ((afterId?: string, placement?: CellPlacement) => void) | undefined
  onAddProgram?: ((afterId?: string, placement?: CellPlacement) => void) | undefined
  onUpdateTracks?: ((ids: readonly string[], patch: TrackPatch) => void) | undefined
  onDeleteTracks?: ((ids: readonly string[]) => void) | undefined
  onRequestStandby?: ((ids: readonly string[]) => void) | undefined
  onMonitorOutputChange?: ((ids: readonly string[], on: boolean) => void) | undefined
  onStopAfterPlayingChange?: ((ids: readonly string[], on: boolean) => void) | undefined
  onSendStageAssistant?: ((ids: readonly string[]) => void) | undefined
  onSelect: (track: Track, intent: 'replace' | 'range' | 'toggle') => void
  onSelectMany: (ids: readonly string[]) => void
  onReorder?:
    | ((ids: readonly string[], targetId: string, placement: Placement, copy: boolean) => void)
    | undefined
  onMoveToSlot?: ((ids: readonly string[], slot: number, copy: boolean) => void) | undefined
  onColumns: (columns: number) => void
  onGridRows: (rows: number) => void
  onSequentialPlay?: ((on: boolean) => void) | undefined
  onSortMode?: ((mode: SortMode) => void) | undefined
  onCompactSlots?: (() => void) | undefined
  onCopySelection?: (() => void) | undefined
  onDuplicateSelection?: (() => void) | undefined
  onPlayTrack: (track: Track) => void
  onPaste?: (() => void) | undefined
  onDeleteAbnormal?: (() => void) | undefined
  onResetPlayed: () => void
}

export interface LibraryProps extends LibraryData, LibraryEvents {
  /** The music cards that are drawn: their media is checked first. */
  onVisibleTrackIdsChange?: (ids: readonly string[]) => void
  onUnlinkMarkerSource?: ((sourceId: string, time: number) => void) | undefined
}

export const EVENT_KEYS = [
  'onSearch',
  'onImport',
  'onSongReceive',
  'onSongShare',
  'onAddNote',
  'onAddProgram',
  'onUpdateTracks',
  'onDeleteTracks',
  'onRequestStandby',
  'onMonitorOutputChange',
  'onStopAfterPlayingChange',
  'onSendStageAssistant',
  'onSelect',
  'onSelectMany',
  'onReorder',
  'onMoveToSlot',
  'onColumns',
  'onGridRows',
  'onSequentialPlay',
  'onSortMode',
  'onCompactSlots',
  'onCopySelection',
  'onDuplicateSelection',
  'onPlayTrack',
  'onPaste',
  'onDeleteAbnormal',
  'onResetPlayed',
] as const satisfies readonly (keyof LibraryEvents)[]
