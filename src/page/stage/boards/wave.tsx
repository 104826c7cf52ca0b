import { memo } from 'react'
import type { Track } from '#shared/show/records'
import { monitorTrackDetails } from '#shared/stage/monitor-details'
import { formatMonitorTime } from '#shared/stage/monitor-time'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { overviewWaveformGeometry, waveformPaths } from '../../waveform/outlines'
import { BOX } from '../../waveform/waveform-geometry'

/** Stretched to any width, so no board needs more. */
const POINTS = 768
const EMPTY: readonly number[] = []

/** The outline of a card's sound. It is kept, so that the next board finds it. */
function boardOutline(track: Track | null): string {
  return track?.waveformDetail
    ? waveformPaths(track.waveformDetail, POINTS).peak
    : overviewWaveformGeometry(track?.waveform ?? EMPTY).peak
}

/** The card's sound with its playhead. The painter moves both through `--played`. */
export const BoardWave = memo(function BoardWave({ track }: { track: Track | null }) {
  useUiPreferences()
  const path = boardOutline(track)
  const { start, end } = monitorTrackDetails(track)
  const picture = (className: string) => (
    <svg
      className={className}
      viewBox={`0 0 ${BOX.width} ${BOX.height}`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  )
  return (
    <>
      <div className="board-wave" role="img" aria-label={t('只读播放波形')}>
        {picture('whole')}
        {picture('played')}
        <i className="playhead" />
        <i className="progress-line" />
      </div>
      <div className="board-points figure">
        <span>{`${t('入点')} ${formatMonitorTime(start)}`}</span>
        <span>{`${t('出点')} ${formatMonitorTime(end)}`}</span>
      </div>
    </>
  )
})
