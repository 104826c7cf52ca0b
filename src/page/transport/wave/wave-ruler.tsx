import { memo, useMemo } from 'react'
import { formatPlaybackTime } from '#shared/text/time'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { type WaveformViewport, waveformTimeTicks } from './viewport'

interface WaveRulerProps {
  duration: number
  viewport: WaveformViewport
  precise: boolean
}

/** Times of the file, at the quarters of what is shown. */
export const WaveRuler = memo(function WaveRuler({ duration, viewport, precise }: WaveRulerProps) {
  useUiPreferences()
  const ticks = useMemo(() => waveformTimeTicks(duration, viewport), [duration, viewport])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div className="wave-ruler figure" role="group" aria-label={t('波形时间刻度')}>
      {ticks.map(({ ratio, seconds }) => (
        <span key={ratio} style={{ left: `${ratio * 100}%` }} data-seconds={seconds}>
          {formatPlaybackTime(seconds, precise)}
        </span>
      ))}
    </div>
  )
})
