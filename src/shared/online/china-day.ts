const HOUR = 60 * 60 * 1000
const DAY = 24 * HOUR
const AHEAD = 8 * HOUR

/** The calendar day in China, such as 2026-05-31. */
export function beijingDay(time: number): string {
  return new Date(time + AHEAD).toISOString().slice(0, 10)
}

/** When the next week begins in China. */
export function nextMondayBeijing(time: number): number {
  const there = new Date(time + AHEAD)
  const days = (8 - there.getUTCDay()) % 7 || 7
  return Math.floor(there.getTime() / DAY) * DAY + days * DAY - AHEAD
}
