import { monitorTrackDetails } from '#shared/stage/monitor-details'
import { formatMonitorTime } from '#shared/stage/monitor-time'
import { usePlayer } from '../../player/use-player'
import { t } from '../../text/i18n'
import { TimecodeReadout } from '../../timecode/readout'
import type { MonitorSnapshot } from './snapshot'

const signed = (value: number) => (value > 0 ? `+${value}` : `${value}`)

/** How the card plays, for whoever wants to know it exactly. */
export function BoardDetails({ snapshot }: { snapshot: MonitorSnapshot }) {
  const { timecode } = usePlayer()
  const { track, outputName, projectName, timecodeActive } = snapshot
  const details = monitorTrackDetails(track)
  const { start, end, rate, pitch, soundingPitch, preservePitch, effectiveDuration, format } = details
  const columns = [
    {
      label: t('音频输出'),
      value: outputName ? t(outputName) : '—',
      more: timecodeActive ? (
        <>
          {t('时间码')} <TimecodeReadout source={timecode.label} />
        </>
      ) : (
        projectName || t('现场演出')
      ),
      moreHint: timecodeActive ? undefined : projectName,
    },
    {
      label: t('入点 → 出点'),
      value: `${formatMonitorTime(start)} → ${formatMonitorTime(end)}`,
      more: t('有效时长 {0}', [formatMonitorTime(effectiveDuration)]),
    },
    {
      label: t('速度与音高'),
      value: t('{0}% · {1} 半音', [Math.round(rate * 100), signed(soundingPitch)]),
      hint: t('移调 {0} 半音', [pitch]),
      more: t(preservePitch ? '保持音调 · 开' : '保持音调 · 关'),
      moreHint: t(preservePitch ? '变速时保持音调' : '速度同时改变音高'),
    },
    { label: t('素材格式'), value: format, more: track?.fileName || '—' },
  ]
  return (
    <footer className="board-details">
      {columns.map(({ label, value, hint, more, moreHint }) => (
        <div key={label}>
          <span className="board-label">{label}</span>
          <strong className="figure cut" title={hint}>
            {value}
          </strong>
          <small className="figure cut" title={moreHint}>
            {more}
          </small>
        </div>
      ))}
    </footer>
  )
}
