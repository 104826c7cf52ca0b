import { audioAdjustments } from '#shared/audio/audio-adjustments'
import type { Track } from '#shared/show/records'
import { Icon, type IconName } from '../../controls/icon'
import { t } from '../../text/i18n'

/** Small signs beside a name: their meaning is their tooltip. */
function Sign({ icon, label }: { icon: IconName; label: string }) {
  return (
    <span className="card-mark" role="img" title={label} aria-label={label}>
      <Icon name={icon} />
    </span>
  )
}

/** The card plays for the ears, not for the hall. */
export function MonitorOutputBadge() {
  const label = t('监听通道')
  return (
    <span className="monitor-badge" role="img" title={label} aria-label={label}>
      <Icon name="monitor" />
    </span>
  )
}

/** What happens when the card ends. */
export function CueEndBadges({ standby, stop }: { standby: boolean; stop: boolean }) {
  return (
    <>
      {standby && <Sign icon="to-standby" label={t('播放结束后跳转候场')} />}
      {stop && <Sign icon="stop-after" label={t('本次播放结束后停止')} />}
    </>
  )
}

/** Speed and pitch, where they are not the file's own. */
export function TrackAudioBadges({ track }: { track: Track }) {
  const { speedPercent, semitones } = audioAdjustments(track)
  const shown = [
    speedPercent !== undefined && { text: `${speedPercent}%`, label: t('变速 {0}%', [speedPercent]) },
    semitones !== undefined && {
      text: semitones > 0 ? `+${semitones}` : `−${-semitones}`,
      label: t('已变调 {0}', [semitones > 0 ? `+${semitones}` : `−${-semitones}`]),
    },
  ].filter((badge) => badge !== false)
  if (shown.length === 0) return null
  return (
    <span className="audio-badges" role="img" aria-label={shown.map(({ label }) => label).join(' · ')}>
      {shown.map(({ text, label }) => (
        <span key={text} className="badge figure" title={label} aria-hidden="true">
          {text}
        </span>
      ))}
    </span>
  )
}
