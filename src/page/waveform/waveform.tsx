/*
 * Draws a waveform as an SVG, with the cue range, the played part and an optional lens that shows
 * a shorter stretch of time. Props are first turned into a view, an outline and a lens, which are
 * memoized apart from the progress, so a moving position does not work out the levels again.
 * Without a progress slot React writes the played widths. With one, a painter that outlives the
 * renders owns them: its hook puts the handle into the slot, and after each render the component
 * shows it the current shapes.
 */
import { memo, type RefObject, useId, useLayoutEffect, useMemo, useRef } from 'react'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import { clamp } from '#shared/values'
import './waveform.css'
import { useUiPreferences } from '../preferences/store'
import { t } from '../text/i18n'
import { createPlayedPainter, type PlayedPainter, type WaveformProgressHandle } from './played-painter'
import {
  BOX,
  FOCUS_ZOOM,
  isInView,
  isLength,
  isZoomed,
  type Lens,
  lensOf,
  lensRatio,
  outlineOf,
  percentage,
  viewPercent,
  visibleView,
} from './waveform-geometry'

export interface WaveformProps {
  /** The card's overview. */
  peaks?: readonly number[] | undefined
  /**
   * Preferred to the peaks for the outline of the whole file; in a zoomed view it serves when
   * there is no focusDetail.
   */
  detail?: WaveformDetail | undefined
  /** The most points of an outline. */
  resolution?: number
  /** The played position in percent of the whole file. */
  progress?: number
  /** Receives the handle that moves the played part; the drawing then shows no playhead of its own. */
  liveProgressRef?: RefObject<WaveformProgressHandle | null>
  /** Frames are arriving through that handle. */
  liveFrameActive?: boolean
  /**
   * Clamped to 0.25 to 1 and multiplied by verticalScale for the height of the levels.
   */
  amplitudeScale?: number
  /** The operator's own zoom of the height. */
  verticalScale?: number
  /** Where the lens lies, as a ratio of the visible part. */
  focusRatio?: number | null
  /**
   * In units of the drawing, which is 100 wide; held between 4 and 30.
   */
  focusWidth?: number
  focusDetail?: WaveformDetail | undefined
  /**
   * Length of the file in seconds. Without it the lens has no times of its own and magnifies the
   * drawing instead.
   */
  focusDuration?: number | undefined
  /**
   * When it is missing, the time is worked out from focusRatio and the view.
   */
  focusSeconds?: number | undefined
  /** The visible part of the file, as ratios. */
  viewportStart?: number
  /**
   * An end above 1, or not after the start, shows the whole file.
   */
  viewportEnd?: number
  /**
   * Both cue points are percentages of the whole file, not of the visible part.
   */
  cueInPercent?: number
  cueOutPercent?: number
  /** The range is as high as the waveform, not as the drawing. */
  fitRangeToWaveform?: boolean
  /** What lies in the range is stressed. */
  rangePreview?: boolean
  className?: string
  label?: string
}

/**
 * One shared array, so that missing peaks keep the same identity and the memos below hold between
 * renders.
 */
const NO_OVERVIEW: readonly number[] = []

/** One card's waveform: range, levels, played part and lens. */
export const Waveform = memo(function Waveform({
  peaks,
  detail,
  resolution = 512,
  progress = 0,
  liveProgressRef,
  liveFrameActive = false,
  amplitudeScale = 1,
  verticalScale = 1,
  focusRatio = null,
  focusWidth = 16,
  focusDetail,
  focusDuration,
  focusSeconds,
  viewportStart = 0,
  viewportEnd = 1,
  cueInPercent = 0,
  cueOutPercent = 100,
  fitRangeToWaveform = false,
  rangePreview = false,
  className = '',
  label,
}: WaveformProps) {
  useUiPreferences()
  // Clip paths and masks are found by id in the whole document, so two waveforms on a page must
  // not share one.
  const id = `waveform-played-${useId()}`
  const drawing = useRef<SVGSVGElement>(null)
  const playedShape = useRef<SVGRectElement>(null)
  const playedInLens = useRef<SVGRectElement>(null)

  const overview = peaks?.length ? peaks : NO_OVERVIEW
  // The outline and the lens depend on this object's identity; a fresh one in each render would
  // make both be worked out again.
  const view = useMemo(() => visibleView(viewportStart, viewportEnd), [viewportStart, viewportEnd])
  const data = useMemo(
    () => ({ overview, detail, focusDetail, duration: focusDuration }),
    [overview, detail, focusDetail, focusDuration],
  )
  const outline = useMemo(() => outlineOf(data, view, resolution), [data, view, resolution])

  const base = clamp(amplitudeScale, 0.25, 1)
  const vertical = Number.isFinite(verticalScale) ? clamp(verticalScale, 0.25, 4) : 1
  const amplitude = base * vertical
  // The two scales go in apart, because the lens caps only its gained amplitude at 1 and applies
  // the operator's zoom afterwards: 0.5 and 2 give 0.7 * 2 = 1.4.
  const lens = useMemo(() => {
    if (focusRatio === null || !Number.isFinite(focusRatio)) return null
    const request = { ratio: focusRatio, width: focusWidth, seconds: focusSeconds }
    return lensOf(data, view, { ...request, amplitude: base, vertical })
  }, [data, view, focusRatio, focusWidth, focusSeconds, base, vertical])

  const inWhole = percentage(cueInPercent)
  // Keeps the end from lying before the start, which would give the range a negative width.
  const outWhole = Math.max(inWhole, percentage(cueOutPercent))
  // The raw places tell whether a line is in view; the clamped ones are what is drawn. A start at
  // -60 still fills the range from 0, but gets no line.
  const rawIn = viewPercent(inWhole, view)
  const rawOut = viewPercent(outWhole, view)
  const cueIn = percentage(rawIn)
  const cueOut = percentage(rawOut)
  const rawPlayed = viewPercent(percentage(progress), view)
  // In a zoomed view the outline's top and bottom still belong to the whole file, so the range
  // can't be fitted to them.
  const fitted = fitRangeToWaveform && !isZoomed(view)
  // Scaled about the middle line like the levels: a top of 6 at amplitude 0.5 gives 20 - 14 * 0.5
  // = 13.
  const top = fitted ? BOX.middle + (outline.top - BOX.middle) * amplitude : 1
  const bottom = fitted ? BOX.middle + (outline.bottom - BOX.middle) * amplitude : BOX.height - 1

  // Must stay above the effect below: layout effects run in order, so the painter has its position
  // and pixel size before it is shown the shapes.
  const painter = usePlayedPainter(liveProgressRef, drawing, progress)
  // A lens counts here when it has data of its own; one that magnifies does not fade out the
  // drawing beneath it.
  const localLens = lens?.path && lens.window ? lens : null
  // Every drawing may have brought new shapes; writing the same width again costs nothing.
  useLayoutEffect(() => {
    // The painter holds the position itself, so a shape that has just been mounted gets its width
    // here, before the browser paints. The lens has a window only for a valid duration, so the
    // fallback of 0 is there for the type.
    painter?.show({
      view,
      live: liveFrameActive,
      base: playedShape.current,
      lens:
        localLens?.window && playedInLens.current
          ? {
              shape: playedInLens.current,
              width: localLens.width,
              window: localLens.window,
              duration: focusDuration ?? 0,
            }
          : null,
    })
  })

  // With a slot the rects get no width from React, which leaves that attribute to the painter. The
  // played path is then drawn even at 0, since the handle moves without a render.
  const live = liveProgressRef !== undefined
  const under = localLens ? `url(#${id}-under)` : undefined
  const paths = (
    <>
      <path className="wave-all" d={outline.peak} />
      {rangePreview && <path className="wave-in-range" d={outline.peak} clipPath={`url(#${id}-range)`} />}
      {(live || rawPlayed > 0) && <path className="wave-done" d={outline.peak} clipPath={`url(#${id})`} />}
    </>
  )
  // Later elements stand above earlier ones, so cue lines and playhead stay visible over the lens.
  // The mask sits on a group outside the scaled one: its coordinates are those of the drawing, and
  // the amplitude must not stretch it.
  return (
    <svg
      ref={drawing}
      role="img"
      aria-label={label ?? t('音乐波形')}
      className={['actual-waveform', outline.peak && 'detailed', className].filter(Boolean).join(' ')}
      viewBox={`0 0 ${BOX.width} ${BOX.height}`}
      preserveAspectRatio="none"
      style={vertical === 1 ? undefined : { overflow: 'hidden' }}
      data-window-start={view.start}
      data-window-end={view.end}
      data-window-quality={outline.quality}
    >
      <clipPath id={id}>
        <rect ref={playedShape} height={BOX.height} width={live ? undefined : percentage(rawPlayed)} />
      </clipPath>
      {rangePreview && (
        <clipPath id={`${id}-range`}>
          <rect x={cueIn} width={cueOut - cueIn} height={BOX.height} />
        </clipPath>
      )}
      {(inWhole > 0 || outWhole < 100) && (
        <rect className="wave-range" x={cueIn} width={cueOut - cueIn} y={top} height={bottom - top} rx={2} />
      )}
      {outline.peak && (
        <g mask={under}>
          <g transform={scaled(0, 1, amplitude)}>{paths}</g>
        </g>
      )}
      {!rangePreview && (
        <g mask={under}>
          <Outside from={cueIn} to={cueOut} />
        </g>
      )}
      {lens && (
        <LensView
          id={`${id}-lens`}
          underId={`${id}-under`}
          lens={lens}
          picture={paths}
          cue={[inWhole, outWhole]}
          duration={focusDuration}
          progress={live ? undefined : percentage(progress)}
          played={playedInLens}
        />
      )}
      {!outline.peak && !localLens && <path className="wave-empty" d="M2 20H98" />}
      {isInView(rawIn) && <path className="wave-cue" d={`M${cueIn} ${top}V${bottom}`} />}
      {isInView(rawOut) && <path className="wave-cue" d={`M${cueOut} ${top}V${bottom}`} />}
      {!live && progress > 0 && isInView(rawPlayed) && (
        <path className="wave-playhead" d={`M${percentage(rawPlayed)} 0V${BOX.height}`} />
      )}
    </svg>
  )
})

/** Stretched about a point of the middle line. */
const scaled = (x: number, across: number, up: number) =>
  `translate(${x} ${BOX.middle}) scale(${across} ${up}) translate(${-x} ${-BOX.middle})`

/**
 * Covers what lies before and after the range, in units of the given width: 20 to 70 of 100 gives
 * the blocks 0 to 20 and 70 to 100. A range that fills the width draws nothing.
 */
function Outside({ from, to, width = 100 }: { from: number; to: number; width?: number }) {
  if (from <= 0 && to >= width) return null
  return (
    <path
      className="wave-outside"
      d={`M0 0H${from}V${BOX.height}H0zM${to} 0H${width}V${BOX.height}H${to}z`}
    />
  )
}

interface LensViewProps {
  id: string
  /**
   * Names the mask that the main drawing uses to fade out beneath the lens. It is defined here
   * only when the lens has a path.
   */
  underId: string
  lens: Lens
  /** The drawing beneath, for a lens that has no data of its own. */
  picture: React.ReactNode
  /**
   * In percent of the whole file, as the lens turns them into times itself.
   */
  cue: readonly [start: number, end: number]
  duration: number | undefined
  /**
   * Undefined when the painter writes the played width.
   */
  progress: number | undefined
  played: RefObject<SVGRectElement | null>
}

/** A piece of the waveform that stands out of it, with no edge to be seen. */
function LensView({ id, underId, lens, picture, cue, duration, progress, played }: LensViewProps) {
  const { left, width, focus, height, window, path } = lens
  // Gives units from the lens's left edge, not from the drawing's. Times outside the window end at
  // 0 or at the full width.
  const at = (seconds: number) => (window ? lensRatio(window, seconds) * width : 0)
  const length = isLength(duration) ? duration : 0
  // In a 16 wide lens from 1.7 s to 17.7 s of a 185 s file, a start at 5 percent is 9.25 s and
  // lies at 7.55.
  const [start, end] = cue.map((percent) => at((percent / 100) * length)) as [number, number]
  // Both fades run over the same stretch with opposite stops, so the drawing goes out where the
  // lens comes in. Beyond the ends a gradient keeps its last colour, which leaves the drawing
  // whole outside the lens.
  const across = { gradientUnits: 'userSpaceOnUse', x1: left, x2: left + width } as const
  // The path comes in the default box of 320 by 64. It is moved up by 32 to put its middle at 0,
  // scaled, then set on the drawing's middle line. A width of 16 and a height of 1 give factors of
  // 0.05 and 0.625.
  const place = `translate(${left} ${BOX.middle}) scale(${width / 320} ${(height * BOX.height) / 64}) translate(0 -32)`
  return (
    <>
      <linearGradient id={`${id}-fade`} {...across}>
        <stop stopColor="#fff" stopOpacity={0} />
        <stop offset={0.2} stopColor="#fff" />
        <stop offset={0.8} stopColor="#fff" />
        <stop offset={1} stopColor="#fff" stopOpacity={0} />
      </linearGradient>
      <mask id={id} maskUnits="userSpaceOnUse" x={0} y={0} width={BOX.width} height={BOX.height}>
        <rect x={left} width={width} height={BOX.height} fill={`url(#${id}-fade)`} />
      </mask>
      <g
        className="wave-lens"
        mask={`url(#${id})`}
        data-zoom={FOCUS_ZOOM}
        data-quality={window && path ? window.quality : 'coarse'}
        data-start={window?.startSeconds}
        data-end={window?.endSeconds}
        data-focus={window?.focusSeconds}
      >
        {path ? (
          <>
            <linearGradient id={`${underId}-fade`} {...across}>
              <stop stopColor="#fff" />
              <stop offset={0.2} stopColor="#fff" stopOpacity={0} />
              <stop offset={0.8} stopColor="#fff" stopOpacity={0} />
              <stop offset={1} stopColor="#fff" />
            </linearGradient>
            <mask id={underId} maskUnits="userSpaceOnUse" x={0} y={0} width={BOX.width} height={BOX.height}>
              <rect width={BOX.width} height={BOX.height} fill={`url(#${underId}-fade)`} />
            </mask>
            <clipPath id={`${id}-played`}>
              <rect
                ref={played}
                x={left}
                height={BOX.height}
                width={progress === undefined ? undefined : at((progress / 100) * length)}
              />
            </clipPath>
            <path className="wave-all" d={path} transform={place} />
            <g clipPath={`url(#${id}-played)`}>
              <path className="wave-done" d={path} transform={place} />
            </g>
            <g transform={`translate(${left} 0)`}>
              <Outside from={start} to={end} width={width} />
            </g>
          </>
        ) : (
          <>
            <rect className="wave-lens-ground" x={left} width={width} height={BOX.height} />
            <g transform={scaled(focus, FOCUS_ZOOM, height)}>{picture}</g>
          </>
        )}
      </g>
    </>
  )
}

/** Puts the handle into its slot, before the first frame is shown, and keeps it told of the drawing's size. */
function usePlayedPainter(
  slot: RefObject<WaveformProgressHandle | null> | undefined,
  drawing: RefObject<SVGSVGElement | null>,
  progress: number,
): PlayedPainter | null {
  // A new slot gets a new painter; otherwise it stays the same, and with it the position it was
  // last given.
  const painter = useMemo(() => (slot ? createPlayedPainter(0) : null), [slot])
  // Keeps the progress of the first render. Later changes of that prop do not reach the painter,
  // which then follows its handle.
  const first = useRef(progress)
  useLayoutEffect(() => {
    const element = drawing.current
    if (!slot || !painter || !element) return
    // Set before the handle is given away, so it can't overwrite a position that comes through the
    // slot.
    painter.setProgress(first.current, true)
    slot.current = painter
    // A drawing 500 CSS pixels wide at a ratio of 1 gives 5 device pixels for each unit, the
    // measure for steps too small to be seen.
    const measure = () => {
      const { width } = element.getBoundingClientRect()
      painter.measured((width * (window.devicePixelRatio || 1)) / BOX.width)
    }
    // Until a size is known the painter writes each change, however small.
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    // Zooming the page can change the device pixel ratio, which the observer of the element's size
    // does not report by itself.
    window.addEventListener('resize', measure)
    return () => {
      sizes.disconnect()
      window.removeEventListener('resize', measure)
      // Another painter may hold the slot by now, and its handle must stay.
      if (slot.current === painter) slot.current = null
    }
  }, [slot, painter, drawing])
  return painter
}
