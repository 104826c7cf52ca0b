/*
 * Declares marker edits that take markers of unknown shape and answer a list of numbers, and a
 * clamp for a cue point in seconds.
 */
import type { Track } from './records'

export declare function normalizeWaveformMarkers(markers: unknown, duration: number): number[]
export declare function addWaveformMarker(markers: unknown, seconds: number, duration: number): number[]
export declare function removeWaveformMarker(markers: unknown, seconds: number, duration: number): number[]
export declare function clampCuePoint(
  track: Pick<Track, 'duration' | 'cueIn' | 'cueOut'>,
  kind: 'in' | 'out',
  seconds: number,
): number
