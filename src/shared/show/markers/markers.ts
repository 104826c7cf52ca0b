import { cueEnd, cueStart } from '../cue-range'
import { MAX_WAVEFORM_MARKERS, type Track } from '../records'

export function isPositive(duration: unknown): duration is number {
  return Number.isFinite(duration) && (duration as number) > 0
}

/** A time on the file's own time line. */
export function isTimeWithin(time: unknown, duration: number): time is number {
  return Number.isFinite(time) && (time as number) >= 0 && (time as number) <= duration
}

/** Whole milliseconds; the end of the file where rounding up would pass it. */
export function roundMarkerTime(seconds: number, duration: number): number {
  return Math.min(duration, Math.round(seconds * 1000) / 1000)
}

/** The usable markers in ascending order, each once. */
export function normalizeWaveformMarkers(markers: unknown, duration: number): number[] {
  if (!Array.isArray(markers) || !isPositive(duration)) return []
  const times = new Set<number>()
  for (const time of markers) {
    if (times.size === MAX_WAVEFORM_MARKERS) break
    if (isTimeWithin(time, duration)) times.add(roundMarkerTime(time, duration))
  }
  return [...times].sort((a, b) => a - b)
}

export function addWaveformMarker(markers: unknown, seconds: number, duration: number): number[] {
  const known = normalizeWaveformMarkers(markers, duration)
  if (!Number.isFinite(seconds) || !isPositive(duration)) return known
  return normalizeWaveformMarkers([...known, Math.min(duration, Math.max(0, seconds))], duration)
}

export function removeWaveformMarker(markers: unknown, seconds: number, duration: number): number[] {
  const known = normalizeWaveformMarkers(markers, duration)
  if (!isPositive(duration) || !isTimeWithin(seconds, duration)) return known
  const removed = roundMarkerTime(seconds, duration)
  return known.filter((time) => time !== removed)
}

/** The in or out point to store for a proposed one: the range between them never becomes empty. */
export function clampCuePoint(
  card: Pick<Track, 'duration' | 'cueIn' | 'cueOut'>,
  kind: 'in' | 'out',
  seconds: number,
): number {
  const { duration } = card
  if (!Number.isFinite(seconds) || !isPositive(duration)) return kind === 'in' ? cueStart(card) : cueEnd(card)
  const shortest = Math.min(duration, 1, Math.max(0.1, duration / 50))
  return kind === 'in'
    ? Math.max(0, Math.min(seconds, cueEnd(card) - shortest))
    : Math.min(duration, Math.max(seconds, cueStart(card) + shortest))
}
