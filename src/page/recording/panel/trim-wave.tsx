import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react'
import type { RecordingTakeStatus } from '#shared/recording/records'
import { formatPlaybackTime } from '#shared/text/time'
import { t } from '../../text/i18n'
import { useObservable } from '../../use-observable'
import type { Studio } from '../studio'
import type { Range } from '../trim'
import { RecordingWave } from './recording-wave'

/** A press that moves less is a click. */
const CLICK_PX = 5

/** Steps of the arrow keys; null for any other key. */
function steps(event: KeyboardEvent, size: number): number | null {
  const direction = { ArrowLeft: -1, ArrowDown: -1, ArrowRight: 1, ArrowUp: 1 }[event.key]
  return direction ? direction * (event.shiftKey ? 1 : size) : null
}

/** The finished take with its two ends, and the place at which it is heard. */
export function TrimWave({ studio, take }: { studio: Studio; take: RecordingTakeStatus }) {
  const { start, end } = useObservable(studio.state, ({ edit }) => edit)
  const editable = useObservable(studio.state, () => studio.canEdit())
  const share = (seconds: number) => `${(100 * seconds) / take.seconds}%`
  return (
    <div className="trim-wave">
      <RecordingWave levels={take.waveform} />
      <i className="outside" style={{ width: share(start) }} />
      <i className="outside after" style={{ left: share(end) }} />
      <SeekSurface studio={studio} take={take} disabled={!editable || end <= start} />
      <Handle studio={studio} point="start" seconds={start} length={take.seconds} disabled={!editable} />
      <Handle studio={studio} point="end" seconds={end} length={take.seconds} disabled={!editable} />
    </div>
  )
}

interface SurfaceProps {
  studio: Studio
  take: RecordingTakeStatus
  disabled: boolean
}

function SeekSurface({ studio, take, disabled }: SurfaceProps) {
  const surface = useRef<HTMLDivElement>(null)
  const playhead = useRef<HTMLElement>(null)
  const pressed = useRef<number | null>(null)
  usePosition(studio, (seconds) => {
    surface.current?.setAttribute('aria-valuenow', seconds.toFixed(2))
    surface.current?.setAttribute('aria-valuetext', formatPlaybackTime(seconds, true))
    if (playhead.current) playhead.current.style.left = `${(100 * seconds) / take.seconds}%`
  })
  const seek = (seconds: number) => studio.preview.get()?.seek(seconds)

  function press(event: KeyboardEvent) {
    const { start, end } = studio.state.get().edit
    const step = steps(event, 0.1)
    const target = { Home: start, End: end }[event.key]
    if (disabled || (step === null && target === undefined)) return
    event.preventDefault()
    seek(target ?? (studio.preview.get()?.position ?? 0) + step!)
  }
  function release(event: PointerEvent<HTMLElement>) {
    const from = pressed.current
    pressed.current = null
    if (from === null || disabled || Math.abs(event.clientX - from) > CLICK_PX) return
    const { left, width } = event.currentTarget.getBoundingClientRect()
    seek(((event.clientX - left) / width) * take.seconds)
  }
  return (
    <>
      <div
        ref={surface}
        className="seek-surface"
        role="slider"
        tabIndex={disabled ? -1 : 0}
        aria-disabled={disabled}
        aria-label={t('录音预听位置')}
        aria-valuemin={0}
        aria-valuemax={take.seconds}
        aria-valuenow={0}
        title={t('单击波形定位预听')}
        onKeyDown={press}
        onPointerDown={(event) => {
          pressed.current = event.isPrimary && event.button === 0 ? event.clientX : null
        }}
        onPointerUp={release}
        onPointerCancel={() => {
          pressed.current = null
        }}
      />
      <i className="playhead" ref={playhead} />
    </>
  )
}

interface HandleProps {
  studio: Studio
  point: keyof Range
  seconds: number
  length: number
  disabled: boolean
}

function Handle({ studio, point, seconds, length, disabled }: HandleProps) {
  const held = useRef<{ x: number; seconds: number; width: number } | null>(null)
  const move = (event: PointerEvent) => {
    if (!held.current) return
    const travel = (event.clientX - held.current.x) / held.current.width
    studio.trim(point, held.current.seconds + travel * length)
  }
  const release = (event: PointerEvent) => {
    move(event)
    held.current = null
  }
  function press(event: KeyboardEvent) {
    const step = steps(event, 0.01)
    const target = { Home: 0, End: length }[event.key]
    if (disabled || (step === null && target === undefined)) return
    event.preventDefault()
    studio.trim(point, target ?? seconds + step!)
  }
  return (
    <button
      type="button"
      role="slider"
      className={`trim-handle ${point}`}
      style={{ left: `${(100 * seconds) / length}%` }}
      disabled={disabled}
      aria-label={t(point === 'start' ? '截取起点' : '截取终点')}
      aria-valuemin={0}
      aria-valuemax={length}
      aria-valuenow={seconds}
      aria-valuetext={formatPlaybackTime(seconds, true)}
      onKeyDown={press}
      onPointerDown={(event) => {
        if (!event.isPrimary || event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        const { width } = event.currentTarget.parentElement!.getBoundingClientRect()
        held.current = { x: event.clientX, seconds, width }
      }}
      onPointerMove={move}
      onPointerUp={release}
      onPointerCancel={() => {
        held.current = null
      }}
    >
      <span className="figure">
        {point === 'start' ? 'IN' : 'OUT'} {formatPlaybackTime(seconds, true)}
      </span>
    </button>
  )
}

/** Writes the place at which the take is heard, with every frame while it plays. */
export function usePosition(studio: Studio, write: (seconds: number) => void): void {
  const latest = useRef(write)
  latest.current = write
  useEffect(() => {
    let next = 0
    const draw = () => {
      cancelAnimationFrame(next)
      const transport = studio.preview.get()
      latest.current(transport?.position ?? studio.state.get().edit.start)
      if (transport?.active) next = requestAnimationFrame(draw)
    }
    const stops = [studio.moved.subscribe(draw), studio.preview.subscribe(draw)]
    draw()
    return () => {
      cancelAnimationFrame(next)
      for (const stop of stops) stop()
    }
  }, [studio])
}
