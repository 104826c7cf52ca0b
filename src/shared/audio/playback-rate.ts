export const MIN_PLAYBACK_RATE = 0.5
export const MAX_PLAYBACK_RATE = 2

/** The rate that a card or decoder really plays at: anything that is no rate counts as 1. */
export function safePlaybackRate(rate: unknown): number {
  if (typeof rate !== 'number' || !Number.isFinite(rate) || rate <= 0) return 1
  return Math.min(MAX_PLAYBACK_RATE, Math.max(MIN_PLAYBACK_RATE, rate))
}

/** How long a stretch of a file lasts for the listener, at a card's rate. */
export function playbackSeconds(seconds: number, rate: unknown): number {
  return seconds / safePlaybackRate(rate)
}
