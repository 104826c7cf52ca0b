import { memo, useCallback, useEffect, useMemo, useRef } from 'react'
import { UNCATEGORIZED } from '#shared/show/order/order'
import { isAudioTrack, type Track } from '#shared/show/records'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { CardMenu } from './cards/card-menu'
import { TrackCard } from './cards/track-card'
import './cards/card-sizes.css'
import { gridCells } from './board/cells'
import { displayTrackIds, libraryDisplayEntries, visibleStandbyStatuses } from './board/entries'
import { TrackListRow } from './cards/track-list-row'
import './library.css'
import type { StandbyPlaybackStatus } from '../player/order/standby-status'
import { gridLayout, type LibraryView, listLayout } from './board/layout'
import { SlotGrid } from './board/slot-grid'
import { TrackList, TrackListHeader } from './board/track-list'
import { useBarRoom } from './board/use-bar-room'
import { useGridRange } from './board/use-grid-range'
import { useListRange } from './board/use-list-range'
import { useScrolling } from './board/use-scrolling'
import { useSlotAt } from './board/use-slot-at'
import { useCardMenu } from './cards/use-card-menu'
import { useCardActions, useCardProps } from './cards/use-card-props'
import { HeadRow } from './frame/head-row'
import { ImportBar } from './frame/import-bar'
import { useCardDrag } from './gestures/use-card-drag'
import { useMarquee } from './gestures/use-marquee'
import { useNavigation } from './gestures/use-navigation'
import { EVENT_KEYS, type LibraryProps } from './props'
import { useStableEvents } from './use-stable-events'

/** An absent list must not look like a new one at every drawing. */
const NO_STANDBY_STATUSES: readonly StandbyPlaybackStatus[] = []

/** The board and the list of cue cards, between sidebar and inspector. It shows, and reports what was asked for. */
export function Library(props: LibraryProps) {
  return <MemoLibrary {...useStableEvents(props, EVENT_KEYS)} />
}

const MemoLibrary = memo(function LibraryImpl(props: LibraryProps) {
  const { visible, activeProject, search, sortMode, columns, gridRows, showLocked } = props
  const preferences = useUiPreferences()
  const isList = preferences.libraryView === 'list'
  const searching = search.trim() !== ''
  const fixed = sortMode === 'manual' && !searching
  const surface = useRef<HTMLElement>(null)
  const viewport = useRef<HTMLDivElement>(null)
  /** The grid, or the list's rows. */
  const board = useRef<HTMLDivElement>(null)
  const probe = useRef<HTMLElement>(null)
  const bars = useRef<HTMLDivElement>(null)
  const scopeKey = JSON.stringify([
    activeProject?.id ?? '',
    props.activeCategoryId,
    search,
    isList ? 'list' : 'grid',
    sortMode,
  ])

  const { entries, addTrackSlot, standbyKey } = useEntries(props, isList, fixed)
  const count = entries.length
  const grid = useGridRange({
    viewport,
    grid: board,
    labelled: searching,
    columns,
    gridRows,
    count,
    scopeKey,
    active: !isList,
  })
  const list = useListRange({ viewport, probe, size: preferences.libraryListSize, count, active: isList })
  const { pitch } = list
  const { room, scrolled } = useBarRoom(viewport, bars)
  const refresh = isList ? list.refresh : grid.refresh
  const view = useMemo<LibraryView>(
    () => ({
      viewport,
      room,
      refresh,
      layout() {
        if (!viewport.current || !board.current) return null
        return isList
          ? listLayout(viewport.current, board.current, pitch, count)
          : gridLayout(viewport.current, board.current, columns, count)
      },
    }),
    [refresh, isList, pitch, columns, count, room],
  )

  const slotAt = useSlotAt(board, entries, columns, visible.length)
  const drag = useCardDrag({ props, isList, fixed, slotAt })
  const menu = useCardMenu({ props, isList, viewport, slotAt })
  const marquee = useMarquee({
    surface,
    view,
    entries,
    isList,
    props,
    resetKey: [scopeKey, columns, gridRows, preferences.libraryListSize, standbyKey].join(),
  })
  const busy = useLatest(() => marquee.dragging || drag.draggedId !== null || menu.open !== null)
  const { remember } = useScrolling({ view, props, entries, isList, pitch, scopeKey, busy })
  useNavigation({ view, props, entries, isList, pitch })

  const actions = useCardActions(props, drag, marquee)
  const cardProps = useCardProps(props, actions, fixed && !showLocked, drag.dropCard)
  const numbers = useMusicNumbers(visible, isList)
  const range = isList ? list.range : grid.range
  useVisibleReport(props, displayTrackIds(entries, range.start, range.end))

  const add = {
    hasShow: activeProject !== undefined,
    showLocked,
    led: props.lockedByHost ?? false,
    first: visible.length === 0 && !searching,
    onImport: props.onImport,
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: gestures on its empty places belong to the library */}
      <section
        ref={surface}
        className={preferences.fullCardColor ? 'library filled' : 'library'}
        {...marquee.handlers}
        {...drag.handlers}
        onContextMenu={menu.onContextMenu}
      >
        {!(preferences.flexibleLayout && preferences.importBarHidden) && (
          <ImportBar
            {...props}
            addMenuOpen={menu.open?.trackId === null}
            addMenuButton={menu.addButton}
            onAddMenu={menu.toggleAddMenu}
          />
        )}
        <HeadRow {...props} useFixedSlots={fixed} />
        <div className={isList ? `library-cards track-list ${preferences.libraryListSize}` : 'library-cards'}>
          {props.rows}
          <div ref={bars} className="feedback">
            {props.feedback}
          </div>
          {props.news && <div className="library-news">{props.news}</div>}
          {isList && <TrackListHeader />}
          <div
            ref={viewport}
            className="tracks-viewport"
            onScroll={() => {
              refresh()
              remember()
              scrolled()
              marquee.queueFrame()
            }}
          >
            {isList ? (
              <>
                <i ref={probe} className="row-probe" aria-hidden="true" />
                <TrackList
                  {...add}
                  body={board}
                  entries={entries}
                  range={list.range}
                  pitch={pitch}
                  pinned={drag.draggedId}
                  addRowIsTarget={drag.dropSlot === visible.length}
                  drawRow={(track, index, { top, height }) => (
                    <TrackListRow
                      key={track.id}
                      {...cardProps(track)}
                      index={index}
                      musicNumber={numbers.get(track.id)}
                      categoryName={categoryNameOf(track, props)}
                      top={top}
                      height={height}
                    />
                  )}
                />
              </>
            ) : (
              <SlotGrid
                {...add}
                grid={board}
                entries={entries}
                columns={columns}
                gridRows={gridRows}
                range={grid.range}
                addTrackSlot={addTrackSlot}
                pinned={[drag.draggedId, menu.open?.trackId]}
                emptyDropSlot={drag.dropSlot}
                drawCard={(track, inView) => {
                  const card = cardProps(track)
                  // Only a card that moves has to know when it leaves the screen.
                  return <TrackCard key={track.id} {...card} displayActive={inView || !card.nowPlaying} />
                }}
              />
            )}
            {visible.length === 0 && (isList || !fixed) && (
              <EmptyState searching={searching} showLocked={showLocked} led={props.lockedByHost ?? false} />
            )}
          </div>
        </div>
        <div ref={marquee.rectangle} className="marquee" hidden />
      </section>
      {menu.open && (
        <CardMenu library={props} menu={menu.open} opener={menu.addButton} onClose={menu.close} />
      )}
    </>
  )
})

/** Cards, gaps and standby tiles in the order in which they are drawn. */
function useEntries(props: LibraryProps, isList: boolean, fixed: boolean) {
  const { visible, activeProject, activeCategoryId, search, columns, gridRows } = props
  const { standbyStatuses = NO_STANDBY_STATUSES, standbyStatusPlacement = 'after-source' } = props
  const projectId = activeProject?.id
  const statuses = useMemo(
    () =>
      visibleStandbyStatuses(standbyStatuses, { visible, projectId, categoryId: activeCategoryId, search }),
    [standbyStatuses, visible, projectId, activeCategoryId, search],
  )
  const { cells, addTrackSlot } = useMemo(
    () =>
      isList
        ? { cells: visible, addTrackSlot: visible.length }
        : gridCells({ visible, categoryId: activeCategoryId, fixed, columns, gridRows }),
    [isList, visible, activeCategoryId, fixed, columns, gridRows],
  )
  const entries = useMemo(
    () => libraryDisplayEntries(cells, statuses, standbyStatusPlacement),
    [cells, statuses, standbyStatusPlacement],
  )
  const standbyKey = JSON.stringify([
    standbyStatusPlacement,
    ...statuses.map(({ id, sourceTrackId }) => [id, sourceTrackId]),
  ])
  return { entries, addTrackSlot, standbyKey }
}

function categoryNameOf({ categoryId }: Track, { activeProject }: LibraryProps): string {
  return defaultName(activeProject?.categories.find(({ id }) => id === categoryId)?.name ?? UNCATEGORIZED)
}

/** Running numbers of the music, which text cards don't take part in. */
function useMusicNumbers(visible: readonly Track[], isList: boolean): ReadonlyMap<string, number> {
  return useMemo(
    () => new Map(isList ? visible.filter(isAudioTrack).map(({ id }, at) => [id, at + 1]) : []),
    [visible, isList],
  )
}

/** The media of the cards on screen is checked first. */
function useVisibleReport(
  { onVisibleTrackIdsChange, visible }: LibraryProps,
  drawn: readonly string[],
): void {
  const reported = useRef('')
  useEffect(() => {
    const key = drawn.join('\n')
    if (key === reported.current) return
    reported.current = key
    const music = new Set(visible.filter(isAudioTrack).map(({ id }) => id))
    onVisibleTrackIdsChange?.(drawn.filter((id) => music.has(id)))
  })
}

/** The same function for as long as the view lives; it runs the newest one. */
function useLatest<Answer>(run: () => Answer): () => Answer {
  const latest = useRef(run)
  latest.current = run
  return useCallback(() => latest.current(), [])
}

function EmptyState({
  searching,
  showLocked,
  led,
}: {
  searching: boolean
  showLocked: boolean
  led: boolean
}) {
  const advice = showLocked
    ? led
      ? '由同步主机控制'
      : '关闭演出锁后可导入素材'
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
