import { memo, useLayoutEffect, useMemo, useRef } from 'react'
import { formatPlaybackTime } from '#shared/text/time'
import { byClass, CLASS } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import { ClearMarkers } from './quick-actions'
import { type WaveformViewport, waveformTimeTicks } from './viewport'

interface WaveRulerProps {
  duration: number
  viewport: WaveformViewport
  precise: boolean
  /** How many markers can be cleared. */
  markers: number
  onClear: () => void
}

const GAP = 8

/** The figures that an action at the end of the line would touch give way to it. */
function giveWay(ruler: HTMLElement): () => void {
  const figures = [...ruler.querySelectorAll<HTMLElement>(':scope > span')]
  const action = ruler.querySelector(byClass(CLASS.waveActions))
  const look = () => {
    const end = action ? action.getBoundingClientRect().left - GAP : Number.POSITIVE_INFINITY
    for (const figure of figures) {
      figure.style.visibility = figure.getBoundingClientRect().right > end ? 'hidden' : ''
    }
  }
  look()
  const sizes = new ResizeObserver(look)
  for (const element of [ruler, action]) if (element) sizes.observe(element)
  return () => sizes.disconnect()
}

/** Times of the file, at the quarters of what is shown. */
export const WaveRuler = memo(function WaveRuler(props: WaveRulerProps) {
  const { duration, viewport, precise, markers, onClear } = props
  useUiPreferences()
  const ruler = useRef<HTMLDivElement>(null)
  const ticks = useMemo(() => waveformTimeTicks(duration, viewport), [duration, viewport])
  const crowded = markers > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: other figures, or an action that came or went
  useLayoutEffect(() => giveWay(ruler.current!), [ticks, precise, crowded])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div ref={ruler} className="wave-ruler figure" role="group" aria-label={t('波形时间刻度')}>
      {ticks.map(({ ratio, seconds }) => (
        <span key={ratio} style={{ left: `${ratio * 100}%` }} data-seconds={seconds}>
          {formatPlaybackTime(seconds, precise)}
        </span>
      ))}
      {crowded && <ClearMarkers markers={markers} onClear={onClear} />}
    </div>
  )
})
