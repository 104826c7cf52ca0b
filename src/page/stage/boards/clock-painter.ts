import { playbackSeconds } from '#shared/audio/playback-rate'
import type { Stop } from '#shared/scope'
import type { Track } from '#shared/show/records'
import { monitorTrackDetails } from '#shared/stage/monitor-details'
import { monitorTimeParts } from '#shared/stage/monitor-time'
import { clockReading } from '#shared/text/time'
import { clamp } from '#shared/values'
import { type PlaybackClock, playbackClock } from '../../audio/clock'
import { written } from '../../written'
import { subscribeVisiblePrimary } from './visible-primary'

/** From here on the clock warns, in real seconds. */
const ENDING_SECONDS = 15

export interface ClockPainting {
  readonly track: Track | null
  readonly isPlaying: boolean
  readonly precise: boolean
  /** A notice lies over the waveform. */
  readonly covered: boolean
}

/** Keeps clocks, playhead and warning of a board current. React draws the elements, and never a position. */
export function paintBoardClocks(
  board: HTMLElement,
  { track, isPlaying, precise, covered }: ClockPainting,
  clock: PlaybackClock = playbackClock,
): Stop {
  const all = (selector: string) => Array.from(board.querySelectorAll<HTMLElement>(selector))
  const remaining = all('[data-monitor-remaining]').map((digits) => clockWriter(digits, precise, true))
  const elapsed = all('[data-monitor-elapsed]').map((digits) => clockWriter(digits, precise, false))
  const wave = covered ? null : board.querySelector<HTMLElement>('.board-wave')
  const progress = written((percent) => wave?.style.setProperty('--played', percent))
  const ending = written((is) => {
    board.dataset.ending = is
  })
  const { start, end } = monitorTrackDetails(track)
  let painted = -1

  return subscribeVisiblePrimary(
    board,
    () => {
      const seconds = track ? clock.getPrimary() : 0
      if (seconds === painted) return
      painted = seconds
      const played = playbackSeconds(Math.max(0, seconds - start), track?.playbackRate)
      const left = playbackSeconds(Math.max(0, end - seconds), track?.playbackRate)
      const wholeLeft = clockReading(left, { left: true })
      for (const write of elapsed) write(precise ? played : clockReading(played, { left: false }))
      for (const write of remaining) write(precise ? left : wholeLeft)
      ending(String(track !== null && isPlaying && wholeLeft <= ENDING_SECONDS))
      progress(String(track?.duration ? clamp((seconds / track.duration) * 100, 0, 100) : 0))
    },
    clock,
  )
}

function clockWriter(digits: HTMLElement, precise: boolean, remaining: boolean) {
  const text = (selector: string) => {
    const element = digits.querySelector(selector)
    return written((value) => {
      if (element) element.textContent = value
    })
  }
  const [whole, fraction] = [text('[data-clock-whole]'), text('[data-clock-fraction]')]
  const units = written((value) => digits.style.setProperty('--monitor-clock-units', value))
  return (seconds: number) => {
    const parts = monitorTimeParts(seconds, precise, remaining)
    whole(parts.whole)
    fraction(parts.fraction)
    units(String(parts.units))
  }
}
