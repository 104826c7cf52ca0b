/** A number of at least two figures. */
export const twoDigits = (value: number) => String(value).padStart(2, '0')

/** "mm:ss" of the whole seconds; minutes go past 59. */
export function formatTime(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return '--:--'
  const whole = Math.floor(seconds)
  return `${twoDigits(Math.floor(whole / 60))}:${twoDigits(whole % 60)}`
}

/** Like `formatTime`, with hundredths when precise. */
export function formatPlaybackTime(seconds: number, precise = false): string {
  if (!precise) return formatTime(seconds)
  if (!Number.isFinite(seconds) || seconds < 0) return '--:--.--'
  // 1.15 * 100 is a little less than 115.
  const hundredths = Math.floor(seconds * 100 + 1e-7)
  return `${formatTime(Math.floor(hundredths / 100))}.${twoDigits(hundredths % 100)}`
}

/** "hh:mm:ss" of the nearest whole second; a hundred hours take three digits. */
export function durationClock(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.max(0, Math.round(seconds)) : 0
  return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60].map(twoDigits).join(':')
}

/** Where the program runs: "20:15". */
export const formatTimeOfDay = (time: Date): string =>
  `${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`

/** Date and time of day where the program runs: "2026-01-31 20:15". */
export function formatMoment(time: Date): string {
  const day = [time.getFullYear(), twoDigits(time.getMonth() + 1), twoDigits(time.getDate())].join('-')
  return `${day} ${formatTimeOfDay(time)}`
}

/** 16.1 - 1.1 is a little more than 15: such a hair must not cost a step of a clock. */
const HAIR = 1e-8

/**
 * What a clock shows of some seconds, in steps of a second's part. Time that is left is rounded up, so that 0
 * means the end; time that has passed is rounded down.
 */
export function clockReading(
  seconds: number,
  { left, steps = 1 }: { left: boolean; steps?: number },
): number {
  const exact = seconds * steps
  return (left ? Math.ceil(exact - HAIR) : Math.floor(exact + HAIR)) / steps
}
