/*
 * Shows the peak of each output channel as a bar, a label and a clip lamp. Amplitudes come from
 * the live observable, and levelDb and levelLabel turn them into dB and text; with no levels the
 * bars are empty and the text says that nothing is connected.
 */
import './output-meters.css'
import { METER_FLOOR_DB } from '#shared/audio/meter-scale'
import type { Observable } from '#shared/observable'
import { CHANNELS } from '../../audio/meters/channels'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import { levelDb, levelLabel } from './curves'
import type { LiveLevels } from './live-levels'

/** The peaks that leave the programme output, beside what shapes them. */
export function OutputMeters({ live }: { live: Observable<LiveLevels> }) {
  const { levels } = useObservable(live)
  return (
    <div className="output-meters figure">
      <strong>{t('输出')}</strong>
      <div className="columns">
        {CHANNELS.map(({ letter, output }, at) => {
          // Undefined while nothing is measured. The clip lamp compares this raw amplitude with 1,
          // because the bar's own value stops at 0 dB and can't show an excess.
          const amplitude = levels?.[at]
          const db = levelDb(amplitude)
          // Keeps the bar between the floor, where its height comes to 0%, and 0 dB, where it
          // comes to 100%; halfway in dB gives 50%. A level of null lies at the floor.
          const shown = Math.min(0, Math.max(METER_FLOOR_DB, db ?? METER_FLOOR_DB))
          const text = levelLabel(amplitude)
          return (
            <div key={letter} className="column">
              <i
                className="clip"
                data-on={amplitude !== undefined && amplitude > 1}
                title={t('峰值超过 0 dBFS')}
              />
              {/* biome-ignore lint/a11y/useSemanticElements: the browser draws its own meter element */}
              <div
                className="bar"
                role="meter"
                aria-label={t(output)}
                aria-valuemin={METER_FLOOR_DB}
                aria-valuemax={0}
                aria-valuenow={shown}
                aria-valuetext={db === null ? t('未接入') : `${text} dBFS`}
              >
                <i style={{ height: `${(1 - shown / METER_FLOOR_DB) * 100}%` }} />
              </div>
              <span>{letter}</span>
              <span className="level">{text}</span>
            </div>
          )
        })}
      </div>
      <span className="soft">{levels ? 'dBFS' : t('未接入')}</span>
    </div>
  )
}
