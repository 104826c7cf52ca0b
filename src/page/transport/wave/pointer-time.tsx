import { formatPlaybackTime } from '#shared/text/time'
import { t } from '../../text/i18n'
import { waveformCueLabelEdge } from './viewport'

interface PointerTimeProps {
  /** On screen. */
  ratio: number
  seconds: number
  /** A release now would seek there. */
  seeking: boolean
}

/** The line under the pointer, and its time of the file. */
export function PointerTime({ ratio, seconds, seeking }: PointerTimeProps) {
  const time = formatPlaybackTime(seconds, true)
  const left = `${ratio * 100}%`
  return (
    <>
      <i className="pointer-line" style={{ left }} />
      <span className="pointer-time" style={{ left }} data-edge={waveformCueLabelEdge(ratio)}>
        {seeking && <span className="spoken">{t('松开定位')} </span>}
        {time}
      </span>
    </>
  )
}
