const pair = (value: number) => String(value).padStart(2, '0')

/** "mm:ss" of the whole seconds; minutes go past 59. */
export function formatTime(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return '--:--'
  const whole = Math.floor(seconds)
  return `${pair(Math.floor(whole / 60))}:${pair(whole % 60)}`
}

/** Like `formatTime`, with hundredths when precise. */
export function formatPlaybackTime(seconds: number, precise = false): string {
  if (!precise) return formatTime(seconds)
  if (!Number.isFinite(seconds) || seconds < 0) return '--:--.--'
  // 1.15 * 100 is a little less than 115.
  const hundredths = Math.floor(seconds * 100 + 1e-7)
  return `${formatTime(Math.floor(hundredths / 100))}.${pair(hundredths % 100)}`
}

/** Date and time of day where the program runs: "2026-01-31 20:15". */
export function formatMoment(time: Date): string {
  const day = [time.getFullYear(), pair(time.getMonth() + 1), pair(time.getDate())].join('-')
  return `${day} ${pair(time.getHours())}:${pair(time.getMinutes())}`
}
