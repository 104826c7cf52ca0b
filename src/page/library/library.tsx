import { memo, useEffect, useMemo, useRef, useState } from 'react'
import type { Track } from '#shared/show/records'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import type { CardActions, CardProps } from './cards/card-state'
import { TrackCard } from './cards/track-card'
import './cards/card-sizes.css'
import { gridCells } from './cells'
import { libraryDisplayEntries, visibleStandbyStatuses } from './entries'
import './library.css'
import { EVENT_KEYS, type LibraryProps } from './props'
import { SlotGrid } from './slot-grid'
import type { StandbyPlaybackStatus } from './standby-status'
import { HeadRow, ImportBar } from './toolbar'
import { useGridRange } from './use-grid-range'
import { useStableEvents } from './use-stable-events'

export { EVENT_KEYS } from './props'

/** An absent list must not look like a new one at every drawing. */
export const NO_STANDBY_STATUSES: readonly StandbyPlaybackStatus[] = []

/** The board and the list of cue cards, between sidebar and inspector. It shows, and reports what was asked for. */
export function Library(props: LibraryProps) {
  return <MemoLibrary {...useStableEvents(props, EVENT_KEYS)} />
}

const MemoLibrary = memo(function LibraryImpl(props: LibraryProps) {
  const { visible, activeProject, activeCategoryId, search, sortMode, columns, gridRows, showLocked } = props
  const { standbyStatuses = NO_STANDBY_STATUSES, standbyStatusPlacement = 'after-source' } = props
  const preferences = useUiPreferences()
  const isList = preferences.libraryView === 'list'
  const searching = search.trim() !== ''
  const useFixedSlots = sortMode === 'manual' && !searching
  const projectId = activeProject?.id
  const viewport = useRef<HTMLDivElement>(null)
  const grid = useRef<HTMLDivElement>(null)
  const scopeKey = JSON.stringify([
    projectId ?? '',
    activeCategoryId,
    search,
    isList ? 'list' : 'grid',
    sortMode,
  ])

  const statuses = useMemo(
    () =>
      visibleStandbyStatuses(standbyStatuses, { visible, projectId, categoryId: activeCategoryId, search }),
    [standbyStatuses, visible, projectId, activeCategoryId, search],
  )
  const { cells, addTrackSlot } = useMemo(
    () =>
      isList
        ? { cells: visible, addTrackSlot: visible.length }
        : gridCells({ visible, categoryId: activeCategoryId, fixed: useFixedSlots, columns, gridRows }),
    [isList, visible, activeCategoryId, useFixedSlots, columns, gridRows],
  )
  const entries = useMemo(
    () => libraryDisplayEntries(cells, statuses, standbyStatusPlacement),
    [cells, statuses, standbyStatusPlacement],
  )
  const { range, refresh } = useGridRange({
    viewport,
    grid,
    columns,
    gridRows,
    count: entries.length,
    scopeKey,
  })

  const actions = useCardActions(props)
  const cardProps = useCardProps(props, actions, useFixedSlots && !showLocked)

  return (
    <section className={preferences.fullCardColor ? 'library filled' : 'library'}>
      {!(preferences.flexibleLayout && preferences.importBarHidden) && (
        <ImportBar {...props} addMenuOpen={false} addMenuButton={null} onAddMenu={() => {}} />
      )}
      <HeadRow {...props} useFixedSlots={useFixedSlots} />
      {props.feedback && <div className="feedback">{props.feedback}</div>}
      <div ref={viewport} className="tracks-viewport" onScroll={refresh}>
        <SlotGrid
          grid={grid}
          entries={entries}
          columns={columns}
          gridRows={gridRows}
          range={range}
          addTrackSlot={addTrackSlot}
          pinned={[]}
          emptyDropSlot={null}
          labelled={searching}
          hasShow={activeProject !== undefined}
          showLocked={showLocked}
          onImport={props.onImport}
          drawCard={(track, inView) => {
            const card = cardProps(track)
            // Only a card that moves has to know when it leaves the screen.
            return <TrackCard key={track.id} {...card} displayActive={inView || !card.nowPlaying} />
          }}
        />
        {visible.length === 0 && (isList || !useFixedSlots) && (
          <EmptyState searching={searching} showLocked={showLocked} />
        )}
      </div>
    </section>
  )
})

function EmptyState({ searching, showLocked }: { searching: boolean; showLocked: boolean }) {
  const advice = showLocked
    ? '关闭演出锁后可导入素材'
    : searching
      ? '换个关键词试试'
      : '点击「导入」，也可以把文件直接拖进来'
  return (
    <div className="library-empty">
      <strong>{t(searching ? '没有匹配的曲目' : '当前分类还没有音乐')}</strong>
      <span>{t(advice)}</span>
    </div>
  )
}

/** One object for all cards, as long as the library lives. */
function useCardActions(props: LibraryProps): CardActions {
  const latest = useRef(props)
  useEffect(() => {
    latest.current = props
  })
  const [actions] = useState<CardActions>(() => ({
    onSelect(track, { shiftKey, ctrlKey, metaKey }) {
      latest.current.onSelect(track, shiftKey ? 'range' : ctrlKey || metaKey ? 'toggle' : 'replace')
    },
    onPlay: (track) => latest.current.onPlayTrack(track),
    onReorderStart() {},
    onReorderEnd() {},
    isSwept: () => false,
  }))
  return actions
}

/** What each card is told; the sets are made once for all of them. */
function useCardProps(
  props: LibraryProps,
  actions: CardActions,
  canReorder: boolean,
): (track: Track) => Omit<CardProps, 'displayActive'> {
  const { selectedIds, playingIds, monitorPendingIds, stopAfterPlayingIds, showLocked } = props
  const selected = useMemo(() => new Set(selectedIds), [selectedIds])
  const playing = useMemo(() => new Set(playingIds), [playingIds])
  const pending = useMemo(() => new Set(monitorPendingIds), [monitorPendingIds])
  const stopping = useMemo(() => new Set(stopAfterPlayingIds), [stopAfterPlayingIds])
  return (track) => ({
    track,
    actions,
    canReorder,
    platform: props.platform ?? 'web',
    sourceLabel: props.sourceLabels?.get(track.id),
    markerLinkSources: props.markerLinkSources.get(track.id),
    onUnlinkMarkerSource: showLocked ? undefined : props.onUnlinkMarkerSource,
    monitorEnabled: props.monitorEnabled ?? false,
    monitorPending: pending.has(track.id),
    stopAfterPlaying: stopping.has(track.id),
    selected: selected.has(track.id),
    selectionPending: track.id === props.pendingNavigationId && playing.size > 0 && !playing.has(track.id),
    nowPlaying: playing.has(track.id),
    isPrimary: track.id === props.primaryPlayingId,
    playbackFailure: props.playbackFailures.get(track.id),
    preparing: track.id === props.preparingTrackId,
    canPrepare: props.canPrepareTrack(track.id),
    dropPlacement: null,
  })
}
