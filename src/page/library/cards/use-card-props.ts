import { useEffect, useMemo, useRef, useState } from 'react'
import type { Track } from '#shared/show/records'
import type { useCardDrag } from '../gestures/use-card-drag'
import type { useMarquee } from '../gestures/use-marquee'
import type { LibraryProps } from '../props'
import type { CardActions, CardProps } from './card-state'

/** One object for all cards, as long as the library lives. */
export function useCardActions(
  props: LibraryProps,
  drag: ReturnType<typeof useCardDrag>,
  marquee: ReturnType<typeof useMarquee>,
): CardActions {
  const latest = useRef({ props, drag })
  useEffect(() => {
    latest.current = { props, drag }
  })
  const [actions] = useState<CardActions>(() => ({
    onSelect(track, { shiftKey, ctrlKey, metaKey }) {
      const intent = shiftKey ? 'range' : ctrlKey || metaKey ? 'toggle' : 'replace'
      latest.current.props.onSelect(track, intent)
    },
    onPlay: (track) => latest.current.props.onPlayTrack(track),
    onReorderStart: (event, track) => latest.current.drag.start(event, track),
    onReorderEnd: () => latest.current.drag.end(),
    isSwept: marquee.isSwept,
  }))
  return actions
}

/** What each card is told; the sets are made once for all of them. */
export function useCardProps(
  props: LibraryProps,
  actions: CardActions,
  canReorder: boolean,
  dropCard: ReturnType<typeof useCardDrag>['dropCard'],
): (track: Track) => CardProps {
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
    // At most five.
    starting: props.startingIds.includes(track.id),
    isPrimary: track.id === props.primaryPlayingId || track.id === props.primaryMonitorId,
    playbackFailure: props.playbackFailures.get(track.id),
    preparing: track.id === props.preparingTrackId,
    canPrepare: props.canPrepareTrack(track.id),
    dropPlacement: dropCard?.id === track.id ? dropCard.placement : null,
  })
}
