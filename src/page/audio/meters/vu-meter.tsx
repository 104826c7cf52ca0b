/*
 * Shows the stereo level as two rows of 20 segments. React renders the rows with nothing lit; a
 * layout effect then subscribes to the meter frames and changes classes and attributes in the DOM
 * itself, so a new level causes no render. While the window is hidden, a static dark copy of the
 * rows takes the place of the live one.
 */
import { memo, type RefObject, useLayoutEffect, useRef } from 'react'
import './vu-meter.css'
import { meterDisplayLevel } from '#shared/audio/meter-scale'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { useWindowVisible } from '../../windows/window-visibility'
import type { AudioEngine } from '../engine'
import { CHANNELS, lampText } from './channels'
import { MonitorOverloadIndicator, type StereoLamps } from './overload-lamp'

const SEGMENTS = 20
/**
 * One constant for every render: React sees no change in the levels and leaves alone what the
 * frames have written into the DOM since.
 */
const SILENT_LEVELS = [0, 0] as const
const NO_OVERLOAD: StereoLamps = [false, false]

/**
 * Segments count from 1. Of 20, 1 to 15 are low, 16 to 18 mid, 19 and 20 high.
 */
const zoneOf = (segment: number) => {
  if (segment <= 0.75 * SEGMENTS) return 'low'
  return segment <= 0.9 * SEGMENTS ? 'mid' : 'high'
}

/** Lit segments for a level in dBFS. */
export const litSegments = (db: number): number => Math.round(meterDisplayLevel(db) * SEGMENTS)

interface MeterBarsProps {
  levels: readonly [left: number, right: number]
  overloaded?: StereoLamps
  handle?: RefObject<HTMLDivElement | null>
}

/** Two rows of segments; the last one of each is its overload lamp. */
function MeterBars({ levels, overloaded = NO_OVERLOAD, handle }: MeterBarsProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div ref={handle} className="vu-meter" role="group" aria-label={t('立体声电平')}>
      {CHANNELS.map((one, channel) => {
        const { letter, level } = one
        const lamp = t(lampText(one, overloaded[channel]))
        return [
          <span key={letter} aria-hidden="true">
            {letter}
          </span>,
          // biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter element
          <div
            key={level}
            className="vu-bar"
            role="meter"
            aria-label={t(level)}
            aria-valuemin={0}
            aria-valuemax={SEGMENTS}
            aria-valuenow={levels[channel]}
            data-overload={overloaded[channel]}
          >
            {Array.from({ length: SEGMENTS }, (_, index) => {
              const segment = index + 1
              // A level of 3 lights segments 1 to 3; a level of 0 lights none.
              const look = segment <= levels[channel]! ? `${zoneOf(segment)} on` : zoneOf(segment)
              return segment === SEGMENTS ? (
                <i key={segment} className={look} role="img" aria-label={lamp} title={lamp} />
              ) : (
                <i key={segment} className={look} />
              )
            })}
          </div>,
        ]
      })}
    </div>
  )
}

interface VUMeterProps {
  engine: Pick<AudioEngine, 'analysis' | 'stereoAnalysers'>
  /** True while sound plays. */
  active?: boolean
}

/** Draws itself once; from then on each frame only touches the segments that change. */
function LiveMeter({ engine, active = true }: VUMeterProps) {
  const handle = useRef<HTMLDivElement>(null)
  const { locale } = useUiPreferences()
  const { stereoAnalysers, analysis } = engine
  const analysers = useObservable(stereoAnalysers)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the lamps' texts follow the language
  useLayoutEffect(() => {
    const bars = [...handle.current!.querySelectorAll<HTMLElement>('.vu-bar')]
    // Read back from the DOM instead of assumed to be 0: when the effect runs again, for a new
    // language or analyser, the segments lit by earlier frames are still on.
    const counts = bars.map((bar) => Number(bar.getAttribute('aria-valuenow')))
    const indicator = new MonitorOverloadIndicator((lamps) => {
      bars.forEach((bar, channel) => {
        const text = t(lampText(CHANNELS[channel]!, lamps[channel]))
        const lamp = bar.lastElementChild as HTMLElement
        bar.dataset.overload = String(lamps[channel])
        lamp.title = text
        lamp.setAttribute('aria-label', text)
      })
    })
    const live = analysers !== null && active
    const subscription = analysis.subscribeMeters((frame) => {
      indicator.update(frame.overloadUntil)
      bars.forEach((bar, channel) => {
        const before = counts[channel]!
        // Without live sound the goal is 0, so the bar goes dark instead of holding its last
        // level.
        const count = live && frame.available ? litSegments(frame.db[channel]!) : 0
        if (count === before) return
        // Only the difference is touched. From 5 to 8, indices 5, 6 and 7 get the class; from 8 to
        // 5 the same three lose it.
        for (let index = Math.min(before, count); index < Math.max(before, count); index++) {
          bar.children[index]!.classList.toggle('on', count > before)
        }
        bar.setAttribute('aria-valuenow', String(count))
        // Must follow what the DOM shows, since the next frame works out its difference from it.
        counts[channel] = count
      })
    }, live)
    return () => {
      subscription.dispose()
      indicator.dispose()
    }
  }, [analysis, analysers, active, locale])

  return <MeterBars levels={SILENT_LEVELS} handle={handle} />
}

/** The stereo level of the programme output. A hidden window reads nothing. */
export const VUMeter = memo(function VUMeter(props: VUMeterProps) {
  const visible = useWindowVisible()
  // Called for its subscription, not its value: the static bars need a new render to change their
  // language.
  useUiPreferences()
  // Hiding the window unmounts the live meter, and its cleanup ends the subscription. Shown again,
  // it starts from dark segments.
  return visible ? <LiveMeter {...props} /> : <MeterBars levels={SILENT_LEVELS} />
})
