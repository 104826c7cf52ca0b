import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { normalizeWaveformMarkers } from '#shared/show/markers/markers'
import { isAudioTrack, type WaveformMarkerLink } from '#shared/show/records'
import { browserClock } from '../../browser-env'
import { useDerived, useGuards, usePlayer, usePlayerState } from '../../player/use-player'
import { useUiPreferences } from '../../preferences/store'
import { MonitorNoticeSurface, useLocalMonitorNotice } from '../../stage/notice/notice-surface'
import { freshView, type StageInputs } from './gestures/stage'
import { createStageGestures } from './gestures/stage-gestures'
import { StageWave } from './stage-wave'
import { useFineWaveform } from './use-fine-waveform'
import { FULL_WAVEFORM } from './viewport'

/** A browser doesn't tell on which system it runs, but Macs have keys of their own. */
const keyboardOf = (platform: string) =>
  platform === 'web' && /Mac/.test(navigator.platform) ? 'darwin' : platform
/** The device has a pointer that can rest over something. */
const hoveringPointer = () => window.matchMedia('(hover: hover) and (pointer: fine)')
const followPointer = (changed: () => void) => {
  const pointer = hoveringPointer()
  pointer.addEventListener('change', changed)
  return () => pointer.removeEventListener('change', changed)
}

const NO_LINKS: readonly WaveformMarkerLink[] = []

/** Joins the transport card, the hand and the drawing of the stage waveform. */
export function StageWaveController() {
  const { ops, derived, stage, platform: system } = usePlayer()
  const { notice, dismiss } = useLocalMonitorNotice(stage.notice)
  const platform = keyboardOf(system)
  const { track, playing, stoppedPreview, bus, positionOf } = useDerived((derived) => derived.transport())
  const stopped = useDerived((derived) => derived.stoppedPosition())
  const { start, end } = useDerived((derived) => derived.cueRange())
  const targets = useDerived((derived) => derived.markerLinkTargets())
  const showLocked = useGuards((guards) => guards.edits())
  const quiet = usePlayerState((state) => state.playingIds.length === 0 && !state.showLocked)
  const { waveformMagnifierEnabled } = useUiPreferences()

  const inputs: StageInputs = {
    track,
    previewSeconds: stopped,
    bus,
    positionOf,
    isPlaying: playing,
    hasTrack: track !== null && !stoppedPreview,
    cueStart: start,
    cueEnd: end,
    showLocked,
    onSeek: (ratio) => ops.seekTo(ratio),
    onCueRange: ops.updateStageCueRange,
    onAddMarker: ops.addStageMarker,
  }
  const [gestures] = useState(() =>
    createStageGestures(
      { env: browserClock, page: document, platform, latestTrack: () => derived.transport().track },
      inputs,
    ),
  )
  useLayoutEffect(() => gestures.receive(inputs))
  useLayoutEffect(() => gestures.listen(), [gestures])
  const view = useSyncExternalStore(gestures.subscribe, gestures.view)
  const id = track?.id ?? null
  const current = useMemo(() => (view.trackId === id ? view : freshView(id)), [view, id])

  const audio = track && isAudioTrack(track) ? track : null
  const marked = audio?.waveformMarkers
  const duration = audio?.duration ?? 0
  const markers = useMemo(() => normalizeWaveformMarkers(marked, duration), [marked, duration])
  const looksClosely = waveformMagnifierEnabled || current.viewport !== FULL_WAVEFORM
  const fineDetail = useFineWaveform(looksClosely ? audio?.mediaId : undefined, quiet)
  const edits = useMemo(
    () => ({
      onRemove: ops.removeStageMarker,
      onClear: ops.clearStageMarkers,
      onLink: ops.linkStageMarker,
      onUnlink: ops.unlinkStageMarker,
    }),
    [ops],
  )
  return (
    <StageWave
      inputs={inputs}
      view={current}
      gestures={gestures}
      fineDetail={fineDetail}
      hovers={useSyncExternalStore(followPointer, () => hoveringPointer().matches)}
      markers={markers}
      links={audio?.waveformMarkerLinks ?? NO_LINKS}
      targets={targets}
      edits={edits}
      platform={platform}
      notice={notice && <MonitorNoticeSurface notice={notice} onDismiss={dismiss} variant="main" />}
    />
  )
}
