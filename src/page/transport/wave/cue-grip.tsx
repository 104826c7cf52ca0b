import { memo } from 'react'
import { formatPlaybackTime } from '#shared/text/time'
import { MARK, marked } from '../../marks'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'
import type { CueGrips } from './gestures/cue-grips'
import type { CueKind } from './gestures/stage'

interface CueGripProps {
  kind: CueKind
  seconds: number
  /** On screen; none while the point lies outside what is shown. */
  ratio: number | null
  duration: number
  /** The label counts hundredths. */
  precise: boolean
  /** The label also says that the hand moves it finely. */
  fine: boolean
  locked: boolean
  grips: CueGrips
}

const NAMES = {
  in: { locked: '开始位置', open: '拖动设置开始位置' },
  out: { locked: '结束位置', open: '拖动设置结束位置' },
}

/** Labels stand on the side of the range, unless they would leave the waveform. */
function edgeOf(kind: CueKind, ratio: number) {
  if (kind === 'in') return ratio > 0.84 ? 'end' : 'start'
  return ratio < 0.16 ? 'start' : 'end'
}

/** The line of an in or out point, with its time. */
export const CueGrip = memo(function CueGrip(props: CueGripProps) {
  useUiPreferences()
  const { kind, seconds, ratio, duration, precise, fine, locked, grips } = props
  if (ratio === null) return null
  const name = t(NAMES[kind][locked ? 'locked' : 'open'])
  const time = formatPlaybackTime(seconds, true)
  const stop = (event: React.SyntheticEvent) => event.stopPropagation()
  return (
    <div
      className={`cue-grip ${kind}`}
      role="slider"
      aria-label={name}
      aria-disabled={locked || undefined}
      aria-valuemin={0}
      aria-valuemax={duration}
      aria-valuenow={seconds}
      aria-valuetext={time}
      tabIndex={locked ? undefined : 0}
      title={`${name} · ${time}`}
      style={{ left: `${ratio * 100}%` }}
      data-edge={edgeOf(kind, ratio)}
      {...marked(MARK.keyExempt)}
      onPointerDown={(event) => grips.press(kind, event)}
      onPointerMove={grips.move}
      onPointerUp={grips.end}
      onPointerCancel={grips.end}
      onLostPointerCapture={grips.end}
      onClick={stop}
      onDoubleClick={stop}
      onKeyDown={(event) => grips.key(kind, event)}
    >
      <span>
        {kind.toUpperCase()} {formatPlaybackTime(seconds, precise)}
        {fine && <b> · {t('精细调整')}</b>}
      </span>
    </div>
  )
})
