import { memo, useId, useRef } from 'react'
import type { WaveformDetail } from '#shared/media/waveform-detail'
import { useCuePosition } from '../../audio/positions'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import '../../waveform/waveform.css'
import { overviewWaveformGeometry, waveformPaths } from '../../waveform/outlines'

const RESOLUTION = 192
/** Leaves room above and below the picture, and the range is as high as the waveform. */
const AMPLITUDE = 0.7
const NO_PEAKS: readonly number[] = []

/** Whatever is no number counts as the beginning. */
const percent = (value: number) => Math.min(100, Math.max(0, value || 0))

interface CardWaveformProps {
  id: string
  title: string
  peaks: readonly number[] | undefined
  detail: WaveformDetail | undefined
  duration: number
  /** In percent of the file. */
  cueIn: number
  cueOut: number
  /** It sounds: what was played stands out. */
  active: boolean
  primary: boolean
  /** On screen; elsewhere the played part rests. */
  inView: boolean
}

/** The level of a whole file, with the range that is played and how far it has come. */
export const CardWaveform = memo(function CardWaveform(props: CardWaveformProps) {
  // Its name follows the language.
  useUiPreferences()
  const { title, peaks = NO_PEAKS, detail, active } = props
  const clip = `waveform-played-${useId().replaceAll(':', '')}`
  const shape = detail ? waveformPaths(detail, RESOLUTION) : overviewWaveformGeometry(peaks)
  const start = percent(props.cueIn)
  const end = Math.max(start, percent(props.cueOut))
  const top = 20 + (shape.top - 20) * AMPLITUDE
  const bottom = 20 + (shape.bottom - 20) * AMPLITUDE
  const flatten = `matrix(1 0 0 ${AMPLITUDE} 0 ${20 * (1 - AMPLITUDE)})`
  return (
    <svg
      className="card-wave"
      viewBox="0 0 100 40"
      preserveAspectRatio="none"
      role="img"
      aria-label={t('{0}实际波形', [title])}
    >
      {(start > 0 || end < 100) && (
        <rect className="wave-range" x={start} y={top} width={end - start} height={bottom - top} />
      )}
      {shape.peak === '' ? (
        <path className="wave-empty" d="M2 20H98" />
      ) : (
        <path className="wave-all" d={shape.peak} transform={flatten} />
      )}
      {active && shape.peak !== '' && (
        <>
          <clipPath id={clip}>
            <CardPlayedClip {...props} />
          </clipPath>
          <g clipPath={`url(#${clip})`}>
            <path className="wave-done" d={shape.peak} transform={flatten} />
          </g>
        </>
      )}
      {[start, end].map(
        (x, at) =>
          x > 0 &&
          x < 100 && <path key={at === 0 ? 'in' : 'out'} className="wave-cue" d={`M${x} ${top}V${bottom}`} />,
      )}
    </svg>
  )
})

type ClipProps = Pick<CardWaveformProps, 'id' | 'duration' | 'primary' | 'inView'>

/** The only part of a card that moves with the music: it writes its width by itself and is never drawn again. */
const CardPlayedClip = memo(function CardPlayedClip({ id, duration, primary, inView }: ClipProps) {
  const rect = useRef<SVGRectElement>(null)
  useCuePosition({ id, active: true, primary, visualActive: inView }, (seconds) =>
    rect.current?.setAttribute('width', percent((seconds / duration) * 100).toFixed(2)),
  )
  return <rect ref={rect} width="0" height="40" />
})
