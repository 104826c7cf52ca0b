import type { Stop } from '#shared/scope'
import { type PlaybackClock, playbackClock } from '../../audio/clock'
import { observeAnalysisVisibility } from '../../windows/analysis-visibility'

/**
 * Calls `paint` with each new position of the main card, and only while the element can be seen in its own window.
 * Seen again, it is painted at once. This is the one way in which anything on a board follows the music.
 */
export function subscribeVisiblePrimary(
  element: Element,
  paint: () => void,
  clock: PlaybackClock = playbackClock,
): Stop {
  let stop: Stop | null = null
  const visibility = observeAnalysisVisibility(element, (visible) => {
    if (visible === (stop !== null)) return
    stop?.()
    stop = visible ? clock.subscribeFromAfar(paint) : null
    if (visible) paint()
  })
  return () => {
    visibility.dispose()
    stop?.()
    stop = null
  }
}
