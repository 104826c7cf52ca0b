/*
 * Draws a two-lane peak meter through React and from then on moves it by writing to the DOM. An
 * effect finds the lanes in the rendered markup, subscribes to the analysis and passes each frame
 * to one function, which sets the fill, hold mark, readout and ARIA values. The lamps take
 * deadlines from the same frames but go out by their own timer. Visibility of the rail governs
 * both, and a change of analysis, activity or language detaches everything and attaches it anew.
 */
import { memo, useLayoutEffect, useRef } from 'react'
import './pro-stereo-meter.css'
import { METER_FLOOR_DB, meterDisplayLevel } from '#shared/audio/meter-scale'
import { Scope, type Stop } from '#shared/scope'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { observeAnalysisVisibility } from '../../windows/analysis-visibility'
import { written } from '../../written'
import type { AudioEngine } from '../engine'
import type { MeterFrame, OutputSpectrumStore } from './analysis-store'
import { CHANNELS, type Channel, lampText } from './channels'
import { MonitorOverloadIndicator } from './overload-lamp'

/**
 * The top of the track: the display scale reaches 1 here, and louder levels stay there.
 */
const HIGHEST_DB = 6
const MARKS = [6, 0, -6, -12, -18, -24, -36, -48, -60]

/** Finer than any screen, and no more writes than that. */
const percent = (part: number) => `${Math.round(part * 10_000) / 100}%`

const signed = (value: number, digits: number) => `${value > 0 ? '+' : ''}${value.toFixed(digits)}`

/**
 * At the floor the scale has run out, so the readout shows silence instead of a number.
 */
function holdText(db: number): string {
  return db <= METER_FLOOR_DB ? '−∞' : signed(db, 1)
}

/** What moves in one lane, each written only when it has another value. */
function laneWriters(lane: HTMLElement, channel: Channel) {
  // The class names must match the markup below; the `!` hides a missing part until the first
  // write to it.
  const part = (name: string) => lane.querySelector<HTMLElement>(`.${name}`)!
  const [track, fill, hold, lamp] = [part('track'), part('fill'), part('hold'), part('lamp')]
  const readout = lane.querySelector('output')!
  return {
    // Called only when the lit pair changes, so it keeps no last value. It follows the overload
    // deadline and not the frame's `clipping`, which ends with the peak.
    over(over: boolean) {
      lane.dataset.clipping = String(over)
      lamp.setAttribute('aria-label', t(lampText(channel, over)))
    },
    // A clip moves without any layout, which a height would need.
    fill: written((value) => {
      fill.style.clipPath = value
    }),
    hold: written((value) => {
      hold.style.bottom = value
    }),
    readout: written((value) => {
      readout.textContent = value
    }),
    value: written((value) => track.setAttribute('aria-valuenow', value)),
    text: written((value) => track.setAttribute('aria-valuetext', value)),
  }
}

/** Writes the levels of the output straight into the rail, for as long as it can be seen. */
function attachMeter(rail: HTMLElement, analysis: OutputSpectrumStore, active: boolean): Stop {
  const scope = new Scope()
  // Lanes, `CHANNELS` and the pairs in a frame are matched by position, left first.
  const lanes = Array.from(rail.querySelectorAll<HTMLElement>('.lane'), (lane, at) =>
    laneWriters(lane, CHANNELS[at]!),
  )
  const lamps = new MonitorOverloadIndicator((lit) => lanes.forEach((lane, at) => void lane.over(lit[at]!)))
  scope.add(() => lamps.dispose())
  let latest: MeterFrame | null = null

  function paint(frame: MeterFrame): void {
    latest = frame
    // Comes before the check for availability, so that a lamp stays lit for its full time after
    // the sound stops.
    lamps.update(frame.overloadUntil)
    const available = active && frame.available
    for (const [at, lane] of lanes.entries()) {
      const level = available ? frame.db[at]! : METER_FLOOR_DB
      const held = available ? frame.holdDb[at]! : METER_FLOOR_DB
      // Cuts away the empty part from the top: a level of 3 dB stands at 0.925 and gives an inset
      // of 7.5%, while the floor gives 100% and hides the fill.
      lane.fill(`inset(${percent(1 - meterDisplayLevel(level))} 0 0)`)
      lane.hold(percent(meterDisplayLevel(held)))
      lane.readout(available ? holdText(held) : '—')
      // Kept within the minimum and maximum the element declares. The spoken text isn't limited: 8
      // dB gives the value 6 and the text `8.0 dBFS`.
      lane.value(String(Math.min(HIGHEST_DB, Math.max(METER_FLOOR_DB, level))))
      lane.text(available ? `${level.toFixed(1)} dBFS` : t('未接入'))
    }
  }

  // Starts inactive, so the meter asks for no sampling until the rail is reported visible.
  const subscription = analysis.subscribeMeters(paint, false)
  scope.add(() => subscription.dispose())
  const visibility = observeAnalysisVisibility(rail, (visible) => {
    lamps.setVisible(visible)
    // Sampling needs a visible rail and an active output, whereas the lamps above need only
    // visibility, since their deadlines outlive the sound.
    subscription.setActive(visible && active)
    if (visible && latest) lamps.update(latest.overloadUntil)
  })
  scope.add(() => visibility.dispose())
  return () => scope.dispose()
}

interface ProStereoMeterProps {
  engine: Pick<AudioEngine, 'analysis'>
  /** Something is heard. */
  active?: boolean
}

/** The stereo level of the programme output as an upright rail, in whichever window it is drawn. */
export const ProStereoMeter = memo(function ProStereoMeter({ engine, active = true }: ProStereoMeterProps) {
  const { locale } = useUiPreferences()
  const { analysis } = engine
  const rail = useRef<HTMLElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is written is said in the window's language
  useLayoutEffect(() => attachMeter(rail.current!, analysis, active), [analysis, active, locale])

  // The levels here are starting values. They are the same at each render, so React leaves the
  // direct writes alone. A new language does rewrite the lamp labels as normal, and the newly
  // attached indicator then paints the true state.
  return (
    <section ref={rail} className="stereo-meter figure" aria-label={t('总输出立体声电平')}>
      <header>
        <strong>{t('输出电平')}</strong>
        <span>dBFS</span>
      </header>
      <div className="lanes">
        {CHANNELS.map((channel, at) => (
          <div key={channel.letter} className="lane" data-meter-channel={at} data-clipping="false">
            <strong>{channel.letter}</strong>
            <i
              className="lamp"
              role="img"
              aria-label={t(lampText(channel, false))}
              title={t('采样峰值超过 0 dBFS 时亮红灯；最后一次超载后 10 秒恢复绿灯')}
            />
            {/* biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter element */}
            <div
              className="track"
              role="meter"
              aria-label={t(channel.output)}
              aria-valuemin={METER_FLOOR_DB}
              aria-valuemax={HIGHEST_DB}
              aria-valuenow={METER_FLOOR_DB}
            >
              <i className="fill" />
              <i className="zero" />
              <i className="hold" />
            </div>
            <output>—</output>
          </div>
        ))}
        <div className="scale" aria-hidden="true">
          {MARKS.map((db) => (
            <span key={db} style={{ top: percent(1 - meterDisplayLevel(db)) }}>
              {db === 0 ? <strong>0</strong> : signed(db, 0)}
            </span>
          ))}
        </div>
      </div>
      <footer>{t('峰值保持')}</footer>
    </section>
  )
})
