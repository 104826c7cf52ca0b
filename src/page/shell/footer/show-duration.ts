import { safePlaybackRate } from '#shared/audio/playback-rate'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import { willPlay } from '#shared/show/order/standby'
import { isAudioTrack, type Track } from '#shared/show/records'

/** Times in seconds. */
export interface ShowDurationSummary {
  readonly musicSeconds: number
  readonly silenceSeconds: number
  readonly totalSeconds: number
  readonly count: number
  readonly gapCount: number
  readonly loopCount: number
  /** Music that can't be played. */
  readonly skippedCount: number
}

const atLeastZero = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0)

/** How long a rehearsal of these cards takes, each of them played once. */
export function summarizeShowDuration(
  tracks: readonly Track[],
  gapSeconds = 0,
  extraSeconds = 0,
  usePlaybackRate = true,
): ShowDurationSummary {
  let musicSeconds = 0
  let count = 0
  let loopCount = 0
  let skippedCount = 0
  for (const track of tracks) {
    if (!isAudioTrack(track)) continue
    const seconds = cueSeconds(track)
    if (!willPlay(track) || seconds <= 0) {
      skippedCount += 1
      continue
    }
    musicSeconds += seconds / (usePlaybackRate ? safePlaybackRate(track.playbackRate) : 1)
    count += 1
    if (track.loop) loopCount += 1
  }
  const gapCount = Math.max(0, count - 1)
  const silenceSeconds = gapCount * atLeastZero(gapSeconds) + atLeastZero(extraSeconds)
  return {
    musicSeconds,
    silenceSeconds,
    totalSeconds: musicSeconds + silenceSeconds,
    count,
    gapCount,
    loopCount,
    skippedCount,
  }
}

const cueSeconds = (track: Track) => cueEnd(track) - cueStart(track)
