import { memo, useCallback, useRef } from 'react'
import { playbackSeconds } from '#shared/audio/playback-rate'
import { cueEnd } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { clockReading, formatPlaybackTime } from '#shared/text/time'
import './time-label.css'
import { useTransportPosition } from '../../audio/positions'
import { useUiPreferences } from '../../preferences/store'
import { t } from '../../text/i18n'

interface StageTimeLabelProps {
  stageTrack: Track | null
  /** A paused position that is shown in place of the transport's. */
  previewSeconds: number | null
  /** The card whose own position is shown; null for the primary one. */
  positionOf?: string | null
  remaining?: boolean
  /** The large figure. */
  primary?: boolean
}

/** What the clock shows, in real seconds. */
export function clockSeconds(
  track: Track | null,
  position: number,
  { remaining, precise }: { remaining: boolean; precise: boolean },
): number {
  if (!track) return 0
  const span = Math.max(0, remaining ? cueEnd(track) - position : position)
  const real = playbackSeconds(span, track.playbackRate)
  return clockReading(real, { left: remaining, steps: precise ? 100 : 1 })
}

/** One figure of the stage clock. It is written by the clock itself; React draws it once. */
export const StageTimeLabel = memo(function StageTimeLabel({
  stageTrack,
  previewSeconds,
  positionOf = null,
  remaining = false,
  primary = false,
}: StageTimeLabelProps) {
  const { preciseTime } = useUiPreferences()
  const figure = useRef<HTMLElement>(null)
  const whole = useRef<HTMLSpanElement>(null)
  const fraction = useRef<HTMLElement>(null)
  const label = t(remaining ? '剩余时间' : '播放时间')

  // biome-ignore lint/correctness/useExhaustiveDependencies: the figure is written anew in another language
  const shown = useCallback(
    (position: number) =>
      clockSeconds(stageTrack, previewSeconds ?? position, { remaining, precise: preciseTime }),
    [stageTrack, previewSeconds, remaining, preciseTime, label],
  )
  useTransportPosition(
    positionOf,
    (seconds) => {
      const text = (stageTrack && remaining ? '−' : '') + formatPlaybackTime(seconds, preciseTime)
      const [minutes, hundredths] = text.split('.')
      whole.current!.textContent = minutes!
      fraction.current!.textContent = hundredths ? `.${hundredths}` : ''
      figure.current!.setAttribute('aria-label', `${label} ${text}`)
    },
    shown,
  )
  return (
    <span
      ref={figure}
      role="timer"
      className={primary ? 'clock-figure main' : 'clock-figure'}
      data-kind={remaining ? 'remaining' : 'elapsed'}
      title={label}
    >
      <span ref={whole} />
      <i ref={fraction} />
      <small>{label}</small>
    </span>
  )
})
