import { safePlaybackRate } from '#shared/audio/playback-rate'
import { isMeasured } from '#shared/media/compatibility'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { clamp } from '#shared/values'
import type { Deck } from './deck'

/** Loudness gain never lifts the measured true peak above this level. */
const TRUE_PEAK_CEILING_DB = -1.6

/**
 * The card as this deck sounds. When the card names another file by now, the values that belong to the
 * file (length, pitch, loudness) still come from the one that plays; every other edit counts at once.
 */
export function trackForDeck(deck: Deck, track: Track): Track {
  if (track.src === deck.sourceUrl) {
    deck.assetTrack = track
    return track
  }
  const heard = deck.assetTrack
  return {
    ...track,
    src: heard.src,
    mediaId: heard.mediaId,
    originalMediaId: heard.originalMediaId,
    compatibilityPlayback: heard.compatibilityPlayback,
    duration: heard.duration,
    pitchSemitones: heard.pitchSemitones,
    loudnessGainDb: heard.loudnessGainDb,
    loudnessTruePeakDb: heard.loudnessTruePeakDb,
    loudnessMeasurementMediaId: heard.loudnessMeasurementMediaId,
    loudnessAnalysisStatus: heard.loudnessAnalysisStatus,
  } as Track
}

/** The card's linear gain: its volume, and its loudness gain when that was measured on what it plays. */
export function trackGain(track: Track, loudnessEnabled = true): number {
  const ratio = Number(track.volumeRatio ?? 100)
  const mix = Number.isFinite(ratio) ? clamp(ratio, 0, 100) / 100 : 1
  const { loudnessGainDb: gain, loudnessTruePeakDb: peak } = track
  const measured = loudnessEnabled && track.loudnessAnalysisStatus === 'measured' && isMeasured(track)
  if (!measured || !Number.isFinite(gain) || !Number.isFinite(peak)) return mix
  const db = Math.max(-120, Math.min(60, TRUE_PEAK_CEILING_DB - peak!, gain!))
  return mix * 10 ** (db / 20)
}

/** What a deck has to follow: while the text stays the same, nothing needs to be applied again. */
export function playbackSettingsKey(track: Track, loudnessEnabled = true): string {
  return [
    track.loop,
    track.fadeIn,
    track.fadeOut,
    cueStart(track),
    cueEnd(track),
    trackGain(track, loudnessEnabled),
    safePlaybackRate(track.playbackRate),
    track.preservePitch !== false,
  ].join(':')
}
