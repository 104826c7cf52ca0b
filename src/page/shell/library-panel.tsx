import { useMemo } from 'react'
import { sortModeOf } from '#shared/show/order/order'
import { sequentialInCategory } from '#shared/show/order/sequences'
import { isAudioTrack, type Track } from '#shared/show/records'
import { Notice } from '../controls/surfaces/notice'
import type { SourceLabel } from '../library/cards/card-state'
import { Library } from '../library/library'
import { BARS, ROWS, WindowParts } from '../parts'
import { useDerived, useGuards, usePlayer, usePlayerState } from '../player/use-player'
import { useUiPreferences } from '../preferences/store'
import { defaultName, t } from '../text/i18n'
import { useObservable } from '../use-observable'

const ALL_MUSIC = '全部音乐'

/** Joins the library to the Player: what it shows, and which operation each of its events calls. */
export function LibraryPanel({ platform }: { platform: string }) {
  const { ops, stage, trackAudio, following } = usePlayer()
  const isLed = useObservable(following.on)
  const { standbyStatusPlacement } = useUiPreferences()
  const activeProject = useDerived((derived) => derived.activeProject())
  const activeCategoryId = usePlayerState((state) => state.activeCategoryId)
  const selection = usePlayerState((state) => state.selection)
  const search = usePlayerState((state) => state.search)
  const clipboard = usePlayerState((state) => state.clipboard)
  const copyingCategory = usePlayerState(
    (state) => state.copyTarget === 'category' && state.activeCategoryId !== null,
  )
  const monitorEnabled = usePlayerState(
    (state) => state.monitorSettingsReady && state.monitorSettings.enabled,
  )
  const subset = useDerived((derived) => derived.sequenceSubsetSize())
  const categoryName = activeProject?.categories.find(({ id }) => id === activeCategoryId)?.name ?? ALL_MUSIC
  const sequential = sequentialInCategory(activeProject, activeCategoryId)
  const abnormal = useAbnormalCount()
  const { inboxCount, ...songEvents } = useSongs()

  return (
    <Library
      activeProject={activeProject}
      activeCategoryId={activeCategoryId}
      activeCategoryName={categoryName}
      categoryActivationSerial={usePlayerState((state) => state.categoryActivationSerial)}
      visible={useDerived((derived) => derived.visible())}
      search={search}
      sortMode={activeProject ? sortModeOf(activeProject) : 'manual'}
      columns={usePlayerState((state) => state.columns)}
      gridRows={usePlayerState((state) => state.gridRows)}
      showLocked={useGuards((guards) => guards.edits())}
      platform={platform}
      selectedIds={selection.ids}
      primarySelectedId={selection.primaryId}
      playingIds={usePlayerState((state) => state.playingIds)}
      startingIds={usePlayerState((state) => state.startingIds)}
      primaryPlayingId={usePlayerState((state) => state.playingId)}
      primaryMonitorId={usePlayerState(({ transportMonitorId, monitorPrimaryId }) =>
        transportMonitorId === monitorPrimaryId ? monitorPrimaryId : null,
      )}
      pendingNavigationId={usePlayerState((state) => state.pendingNavigationId)}
      navigationFailureReveal={usePlayerState((state) => state.navigationFailureReveal)}
      revealTrack={usePlayerState((state) => state.revealTrack)}
      playbackFailures={usePlayerState((state) => state.playbackFailures)}
      preparingTrackId={useObservable(trackAudio.state, (state) => state.preparingTrackId) ?? undefined}
      canPrepareTrack={ops.isRestoredResourcePending}
      // Everything goes to the hall while another computer leads.
      monitorEnabled={monitorEnabled && !isLed}
      followSelection={isLed}
      lockedByHost={useObservable(following.locked)}
      monitorPendingIds={useDerived((derived) => derived.monitorPendingIds())}
      stopAfterPlayingIds={usePlayerState((state) => state.stopAfterPlayingIds)}
      hasStandby={activeProject?.categories.some((category) => category.isStandby) ?? false}
      standbyStatuses={useDerived((derived) => derived.standbyStatuses())}
      standbyStatusPlacement={standbyStatusPlacement}
      markerLinkSources={useDerived((derived) => derived.markerLinkSources())}
      sourceLabels={useSourceLabels()}
      abnormalCount={abnormal}
      cleanupDisabled={usePlayerState((state) => state.importBusy || state.restore !== 'done')}
      inboxCount={inboxCount}
      sequentialPlay={sequential}
      sequentialPartial={sequential && subset > 0}
      sequentialScopeName={subset > 0 ? t('部分 · {0} 首', [subset]) : defaultName(categoryName)}
      canCopy={copyingCategory || selection.ids.length > 0}
      copyingCategory={copyingCategory}
      canPaste={clipboard !== null}
      rows={ROW}
      feedback={FEEDBACK}
      news={NEWS}
      onVisibleTrackIdsChange={ops.setResourceVisibleTrackIds}
      onUnlinkMarkerSource={ops.unlinkStageMarker}
      onSearch={ops.setSearch}
      onImport={ops.requestImport}
      {...songEvents}
      onAddNote={ops.addNote}
      onAddProgram={ops.addProgram}
      onUpdateTracks={ops.updateTracksById}
      onSendStageAssistant={stage.sendStageAssistant}
      onDeleteTracks={ops.requestDeleteTracks}
      onRequestStandby={ops.requestStandbyTarget}
      onMonitorOutputChange={ops.changeTrackMonitorOutput}
      onStopAfterPlayingChange={ops.changeStopAfterPlaying}
      onSelect={ops.selectTrack}
      onSelectMany={ops.selectManyTracks}
      onReorder={ops.reorderOrCopyTracks}
      onMoveToSlot={ops.moveTrackToEmptySlot}
      onColumns={(columns) => ops.setGrid({ columns })}
      onGridRows={(gridRows) => ops.setGrid({ gridRows })}
      onSequentialPlay={ops.setSequentialPlay}
      onSortMode={ops.setTrackSortMode}
      onCompactSlots={ops.compactTrackSlots}
      onCopySelection={ops.copySelectedTracks}
      onDuplicateSelection={ops.duplicateSelectedTracks}
      onPlayTrack={ops.handlePlayTrack}
      onPaste={ops.pasteCopiedTracks}
      onDeleteAbnormal={ops.requestDeleteAbnormalTracks}
      onResetPlayed={ops.resetPlayedTracks}
    />
  )
}

/** Cards of the open show whose file is broken and that don't sound. */
function useAbnormalCount(): number {
  const tracks = useDerived((derived) => derived.activeProject())?.tracks
  const playingIds = usePlayerState((state) => state.playingIds)
  return useMemo(
    () =>
      tracks?.filter(
        (track) => isAudioTrack(track) && track.status === 'error' && !playingIds.includes(track.id),
      ).length ?? 0,
    [tracks, playingIds],
  )
}

/** Songs come from phones and go to them once the library is there. */
function useSongs() {
  const { songs, desktop } = usePlayer()
  const { songShareMenuEnabled } = useUiPreferences()
  const isReady = usePlayerState(({ restore }) => restore === 'done') && desktop !== undefined
  const inboxCount = useObservable(songs.state, (state) => state?.inbox.length ?? 0)
  return {
    inboxCount,
    onSongReceive: isReady
      ? (inboxOnly?: boolean) => void songs.openSongPanel('receive', { inboxOnly })
      : undefined,
    onSongShare:
      isReady && songShareMenuEnabled
        ? (tracks: readonly Track[]) => void songs.openSongPanel('share', { tracks })
        : undefined,
  }
}

function useSourceLabels(): ReadonlyMap<string, SourceLabel> | undefined {
  const hits = useDerived((derived) => derived.searchHits())
  const { locale } = useUiPreferences()
  // biome-ignore lint/correctness/useExhaustiveDependencies: built-in names follow the language
  return useMemo(() => {
    if (hits.length === 0) return undefined
    return new Map(
      hits.map(({ track, projectName, categoryName }) => [
        track.id,
        { projectName: defaultName(projectName), categoryName: defaultName(categoryName) },
      ]),
    )
  }, [hits, locale])
}

/** What just happened, over the cards. */
function LibraryNews() {
  const { ops } = usePlayer()
  useUiPreferences()
  const switching = usePlayerState((state) => state.projectSwitchPending)
  const message = usePlayerState((state) => state.infoNotice)
  return (
    <>
      {switching && <Notice message="正在切换演出项目" />}
      {message !== null && <Notice message={message} onClose={() => ops.closeNotice('info')} />}
    </>
  )
}

/** Always the same elements: the library is not drawn again when they change. */
const ROW = <WindowParts parts={ROWS} />
const FEEDBACK = <WindowParts parts={BARS} />
const NEWS = <LibraryNews />
