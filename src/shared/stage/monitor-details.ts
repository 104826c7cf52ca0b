import { safePlaybackRate } from '../audio/playback-rate'
import { cueEnd, cueStart } from '../show/cue-range'
import type { Track } from '../show/records'

/** What a board says about a card, from its record alone. */
export interface MonitorTrackDetails {
  /** The played range, in seconds of the file. */
  readonly start: number
  readonly end: number
  readonly rate: number
  /** How long the range lasts for the listener. */
  readonly effectiveDuration: number
  /** In semitones: what was set, and what is heard when the speed changes the pitch, too. */
  readonly pitch: number
  readonly soundingPitch: number
  readonly preservePitch: boolean
  readonly format: string
}

export function monitorTrackDetails(track: Track | null): MonitorTrackDetails {
  const start = track ? cueStart(track) : 0
  const end = track ? cueEnd(track) : 0
  const rate = safePlaybackRate(track?.playbackRate)
  const pitch = Number.isFinite(track?.pitchSemitones) ? track!.pitchSemitones! : 0
  const preservePitch = track?.preservePitch !== false
  const soundingPitch = preservePitch ? pitch : pitch + 12 * Math.log2(rate)
  return {
    start,
    end,
    rate,
    effectiveDuration: (end - start) / rate,
    pitch,
    soundingPitch: Math.round(soundingPitch * 100) / 100,
    preservePitch,
    format: track?.format?.trim().toUpperCase() || '—',
  }
}
