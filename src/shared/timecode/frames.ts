import { twoDigits } from '#shared/text/time'
import { exactTimecodeRate, isDropFrame, isTimecodeRate, nominalRate, type TimecodeRate } from './rates'

export interface TimecodeLabel {
  readonly hours: number
  readonly minutes: number
  readonly seconds: number
  readonly frames: number
}

/** One timecode label with what was told about it. */
export interface TimecodeFrame extends TimecodeLabel {
  readonly fps: TimecodeRate
  readonly dropFrame: boolean
  /** False for a message that only says where to wait. */
  readonly running: boolean
  readonly reverse: boolean
  /** Real seconds since 00:00:00:00, at the moment when the frame was complete. */
  readonly position: number
}

/** Dropped labels of a minute; each tenth minute keeps them. */
const DROPPED = 2
const FRAMES_OF_MINUTE = 1798
const FRAMES_OF_TEN_MINUTES = 17982
const MINUTES_OF_DAY = 1440

/** A position that was made by a division must not fall into the frame before. */
const HAIR = 1e-7

const framesOfDay = (fps: TimecodeRate) =>
  isDropFrame(fps) ? (FRAMES_OF_TEN_MINUTES * MINUTES_OF_DAY) / 10 : nominalRate(fps) * 60 * MINUTES_OF_DAY

/** The frame that runs at a position; after 24 hours they begin anew. */
export function timecodeFrameAt(seconds: number, fps: TimecodeRate): TimecodeFrame {
  if (!isTimecodeRate(fps) || !Number.isFinite(seconds)) throw new Error('Invalid timecode position/rate')
  const rate = exactTimecodeRate(fps)
  const count = Math.floor(Math.max(0, seconds) * rate + HAIR) % framesOfDay(fps)
  const label = isDropFrame(fps) ? count + droppedBefore(count) : count
  const nominal = nominalRate(fps)
  const whole = Math.floor(label / nominal)
  return {
    hours: Math.floor(whole / 3600),
    minutes: Math.floor(whole / 60) % 60,
    seconds: whole % 60,
    frames: label % nominal,
    fps,
    dropFrame: isDropFrame(fps),
    running: true,
    reverse: false,
    position: count / rate,
  }
}

function droppedBefore(count: number): number {
  const tens = Math.floor(count / FRAMES_OF_TEN_MINUTES)
  const rest = count % FRAMES_OF_TEN_MINUTES
  return DROPPED * (9 * tens + Math.max(0, Math.floor((rest - DROPPED) / FRAMES_OF_MINUTE)))
}

const isWholeBelow = (value: number, end: number) => Number.isInteger(value) && value >= 0 && value < end

/** When a label begins, in real seconds; null for one that doesn't exist at this rate. */
export function timecodeSeconds(label: TimecodeLabel, fps: TimecodeRate): number | null {
  const { hours, minutes, seconds, frames } = label
  const nominal = nominalRate(fps)
  const exists =
    isWholeBelow(hours, 24) &&
    isWholeBelow(minutes, 60) &&
    isWholeBelow(seconds, 60) &&
    isWholeBelow(frames, nominal)
  if (!exists) return null
  const whole = hours * 60 + minutes
  const count = (whole * 60 + seconds) * nominal + frames
  if (!isDropFrame(fps)) return count / exactTimecodeRate(fps)
  if (minutes % 10 !== 0 && seconds === 0 && frames < DROPPED) return null
  return (count - DROPPED * (whole - Math.floor(whole / 10))) / exactTimecodeRate(fps)
}

interface Told {
  readonly running: boolean
  readonly reverse?: boolean
  /** How many frames have passed since the label began, until it was known. */
  readonly compensateFrames?: number
}

/** What has come in; null for a label that doesn't exist. */
export function frameFrom(
  { hours, minutes, seconds, frames }: TimecodeLabel,
  fps: TimecodeRate,
  { running, reverse = false, compensateFrames = 0 }: Told,
): TimecodeFrame | null {
  const began = timecodeSeconds({ hours, minutes, seconds, frames }, fps)
  if (began === null) return null
  return {
    ...{ hours, minutes, seconds, frames, fps, dropFrame: isDropFrame(fps), running, reverse },
    position: Math.max(0, began + compensateFrames / exactTimecodeRate(fps)),
  }
}

const TYPED = /^(\d\d):(\d\d):(\d\d)[:;](\d\d)$/

/** The seconds of a typed "HH:MM:SS:FF"; the rate decides how it counts, not the last sign. */
export function parseTimecodeOffset(text: string, fps: TimecodeRate): number | null {
  const [, hours, minutes, seconds, frames] = TYPED.exec(text.trim()) ?? []
  const label = { hours: Number(hours), minutes: Number(minutes), seconds: Number(seconds) }
  return timecodeSeconds({ ...label, frames: Number(frames) }, fps)
}

export function formatTimecode({ hours, minutes, seconds, frames, dropFrame }: TimecodeFrame): string {
  const time = [hours, minutes, seconds].map(twoDigits).join(':')
  return `${time}${dropFrame ? ';' : ':'}${twoDigits(frames)}`
}
