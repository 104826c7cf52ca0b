import {
  type ReactNode,
  type PointerEvent as ReactPointerEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { playbackSeconds } from '#shared/audio/playback-rate'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { WaveformMarkerLink } from '#shared/show/records'
import { formatTime } from '#shared/text/time'
import './stage-wave.css'
import { CLASS } from '../../marks'
import type { MarkerLinkTarget } from '../../player/commands/display'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { WaveformProgressHandle } from '../../waveform/played-painter'
import { Waveform } from '../../waveform/waveform'
import { useWindowVisible } from '../../windows/window-visibility'
import { MarkerLinkPopover } from '../marker-links/marker-link-popover'
import { type BadgeLayout, layOutWaveBadges } from './badge-layout'
import { CueGrip } from './cue-grip'
import type { StageInputs, StageView } from './gestures/stage'
import type { StageGestures } from './gestures/stage-gestures'
import { layOutCueLabels } from './label-layout'
import { PointerTime } from './pointer-time'
import { QuickActions } from './quick-actions'
import { attachStageWaveDrawing, type StageDrawing } from './stage-drawing'
import { type MarkerEdits, useMarkerGestures } from './use-marker-gestures'
import { spanOf, viewRatio, waveformCueRatio } from './viewport'
import { WaveMarkers } from './wave-markers'
import { WaveRuler } from './wave-ruler'

export interface StageWaveProps {
  inputs: StageInputs
  view: StageView
  gestures: StageGestures
  fineDetail: WaveformDetail | undefined
  /** The device has a pointer that can rest over something. */
  hovers: boolean
  markers: readonly number[]
  links: readonly WaveformMarkerLink[]
  targets: readonly MarkerLinkTarget[]
  edits: MarkerEdits
  platform: string
  /** A message to the stage, shown in place of the waveform. */
  notice?: ReactNode
}

const LENS_WIDTH = 16
/** Less than this on screen, and whole seconds say nothing. */
const SHORT_VIEW = 4
const SHORT_RANGE = 1
/** From a hundred minutes on, the clock needs more room. */
const LONG = 6000

/** The transport card's waveform, with everything that can be done on it. */
export function StageWave(props: StageWaveProps) {
  const { inputs, view, gestures, fineDetail, hovers, markers, links, targets, edits, platform, notice } =
    props
  const { track, previewSeconds, isPlaying, positionOf } = inputs
  const { viewport, verticalScale, hover, lens, seeking, rangeEditing } = view
  const { preciseTime, waveformMagnifierEnabled, locale } = useUiPreferences()
  const visible = useWindowVisible()

  const frame = useRef<HTMLDivElement>(null)
  const layer = useRef<HTMLDivElement>(null)
  const playhead = useRef<HTMLElement>(null)
  const progress = useRef<WaveformProgressHandle>(null)
  const drawing = useRef<StageDrawing>(null)
  const latestViewport = useRef(viewport)
  latestViewport.current = viewport
  const badges = useRef<BadgeLayout>(null)
  const covered = notice != null

  const id = track?.id ?? null
  const duration = track?.duration ?? 0
  const locked = inputs.showLocked || !inputs.onCueRange || !(duration > 0)
  const editing = lens?.mode === 'in' || lens?.mode === 'out' ? lens.mode : null
  const focus = lens && viewRatio(lens.ratio, viewport)
  const magnifies =
    waveformMagnifierEnabled &&
    focus !== null &&
    focus >= 0 &&
    focus <= 1 &&
    (hovers || lens!.mode !== 'hover')

  const [start, end] = track ? [cueStart(track), cueEnd(track)] : [0, 0]
  const inRatio = waveformCueRatio(start, duration, viewport)
  const outRatio = waveformCueRatio(end, duration, viewport)
  const precise = preciseTime || duration < SHORT_VIEW || end - start < SHORT_RANGE
  const clearable = edits.onClear && !inputs.showLocked ? markers.length : 0
  const shownTime = editing ? null : hover && viewRatio(hover.ratio, viewport)
  const real = playbackSeconds(duration, track?.playbackRate)

  const marking = useMarkerGestures({
    frame,
    track,
    inputs,
    markers,
    links,
    targets,
    edits,
    platform,
    gestures,
    covered,
  })
  useWheel(frame, covered, gestures.zoom.wheel)

  useLayoutEffect(() => {
    if (!visible || covered || !frame.current) return
    const leaf = attachStageWaveDrawing({
      frame: frame.current,
      playhead: playhead.current,
      layer: layer.current,
      trackId: id,
      duration,
      playbackRate: track?.playbackRate,
      viewport: () => latestViewport.current,
      hover: () => gestures.view().hover,
      previewSeconds,
      isPlaying,
      positionOf,
      paintProgress: (percent, exact) => progress.current?.setProgress(percent, exact),
    })
    drawing.current = leaf
    return leaf.dispose
  }, [id, duration, track?.playbackRate, previewSeconds, isPlaying, positionOf, visible, covered, gestures])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another part of the card is shown
  useLayoutEffect(() => drawing.current?.redraw(), [viewport])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another place of the pointer
  useLayoutEffect(() => drawing.current?.refreshHover(), [hover])

  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever these change is measured anew
  useLayoutEffect(() => {
    if (covered || !frame.current) return
    const layout = layOutWaveBadges(frame.current)
    badges.current = layout
    return layout.disconnect
  }, [markers, links, id, duration, viewport, verticalScale, covered, locale])
  useLayoutEffect(() => {
    if (shownTime !== null) badges.current?.placeTime(shownTime)
  }, [shownTime])

  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever these change is measured anew
  useLayoutEffect(() => {
    if (!covered && layer.current) return layOutCueLabels(layer.current).disconnect
  }, [id, covered, inRatio, outRatio, precise, editing, locale])

  const attributes = {
    'data-zoom': 1 / spanOf(viewport),
    'data-vertical-scale': verticalScale,
    'data-start': viewport.start * duration,
    'data-end': viewport.end * duration,
    'data-duration': formatTime(real),
    'data-seeking': seeking,
    'data-range-editing': rangeEditing,
    'data-has-track': track !== null,
    'data-precise': preciseTime,
    'data-long': real >= LONG,
    'data-fine': lens?.fine ?? false,
  }
  if (covered) {
    return (
      <div className={CLASS.stageWave} {...attributes}>
        {notice}
      </div>
    )
  }

  const { seek } = gestures
  const abandon = ({ pointerId }: ReactPointerEvent) => {
    if (seek.held?.pointerId === pointerId) gestures.cancel(pointerId)
  }
  const grip = { duration, locked, grips: gestures.grips }
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form */}
      <div
        ref={frame}
        role="group"
        className={CLASS.stageWave}
        {...attributes}
        onPointerDownCapture={marking.press}
        onContextMenuCapture={marking.contextMenu}
        onPointerDown={seek.press}
        onPointerMove={seek.move}
        onPointerUp={seek.release}
        onPointerCancel={abandon}
        onLostPointerCapture={abandon}
        onPointerLeave={gestures.letGo}
        onDoubleClick={seek.doubleClick}
      >
        <Waveform
          key={id}
          liveProgressRef={progress}
          liveFrameActive={isPlaying && previewSeconds === null}
          peaks={track?.waveform}
          detail={track?.waveformDetail}
          resolution={1024}
          amplitudeScale={0.7}
          verticalScale={verticalScale}
          viewportStart={viewport.start}
          viewportEnd={viewport.end}
          focusRatio={magnifies ? focus : null}
          focusWidth={LENS_WIDTH}
          focusSeconds={lens?.seconds}
          focusDuration={duration}
          focusDetail={fineDetail}
          cueInPercent={inputs.cueStart}
          cueOutPercent={inputs.cueEnd}
          label={t('当前播放进度与音乐波形，双击定位或长按后松开定位；拖动 IN / OUT 调整范围')}
        />
        {track && markers.length > 0 && (
          <WaveMarkers key={`markers ${id}`} {...{ markers, duration, viewport, links, targets, platform }} />
        )}
        {track && (
          <div ref={layer} className="wave-hover">
            <CueGrip
              {...grip}
              kind="in"
              seconds={start}
              ratio={inRatio}
              precise={precise || editing === 'in'}
              fine={editing === 'in' && lens!.fine}
            />
            <CueGrip
              {...grip}
              kind="out"
              seconds={end}
              ratio={outRatio}
              precise={precise || editing === 'out'}
              fine={editing === 'out' && lens!.fine}
            />
            <i ref={playhead} className="playhead" />
            {shownTime !== null && shownTime >= 0 && shownTime <= 1 && (
              <PointerTime
                ratio={shownTime}
                seconds={lens?.labelSeconds ?? lens?.seconds ?? hover!.ratio * duration}
                seeking={lens?.mode === 'seek'}
              />
            )}
          </div>
        )}
        {track && (
          <QuickActions viewport={viewport} verticalScale={verticalScale} onReset={gestures.zoom.reset} />
        )}
      </div>
      {/* Outside the frame, whose gestures would hear of every press in it. */}
      {marking.menu && <MarkerLinkPopover heading="标记关联音乐" {...marking.menu} />}
      {track && (
        <WaveRuler
          duration={duration}
          viewport={viewport}
          precise={preciseTime || duration * spanOf(viewport) < SHORT_VIEW}
          markers={clearable}
          onClear={marking.clear}
        />
      )}
    </>
  )
}

/** React listens to the wheel without the right to keep the page from zooming along. */
function useWheel(
  frame: { readonly current: HTMLElement | null },
  covered: boolean,
  zoom: (event: WheelEvent, frame: HTMLElement) => void,
): void {
  const onWheel = useEffectEvent(zoom)
  useLayoutEffect(() => {
    const element = frame.current
    if (!element || covered) return
    const listen = (event: WheelEvent) => onWheel(event, element)
    element.addEventListener('wheel', listen, { passive: false })
    return () => element.removeEventListener('wheel', listen)
  }, [frame, covered])
}
