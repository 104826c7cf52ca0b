import { safePlaybackRate } from '#shared/audio/playback-rate'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { clamp } from '#shared/values'
import { audioNow, holdParam, scheduleFadeDown, setParam, whenAudioTimePassed } from '../params'
import { type Deck, HAVE_FUTURE_DATA, type StopMode, type StopRequest } from './deck'

/** Ramp to silence where a card without a fade-out is cut: its out point, or the end of a loop's pass. */
const CUT_SECONDS = 0.005
/** The ramp has ended this long before the out point, where the decoder may be stopped or turned back. */
const CUT_MARGIN_SECONDS = 0.004
/** Sound waits this long in front of the envelope: what a decoder gave before it was stopped can still fade. */
export const HELD_SECONDS = 0.004
/** Rise where the sound may begin in the middle of a wave. */
export const RISE_SECONDS = 0.005
/** Shortest glide of a re-planned envelope to its new level. */
const SETTLE_SECONDS = 0.03
/** A ramp of at most this length is a switch. */
const INSTANT_SECONDS = 0.01
/** A second stop shortens a running fade only by more than this. */
const SHORTENING_MARGIN = 0.001
/** Loudness gain never lifts the measured true peak above this level. */
const TRUE_PEAK_CEILING_DB = -1.6

const seconds = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0)

/** Whether the sound goes on where the card ends. */
const isCut = (track: Track) => track.loop || cueEnd(track) < track.duration - 0.01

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
    duration: heard.duration,
    pitchSemitones: heard.pitchSemitones,
    loudnessGainDb: heard.loudnessGainDb,
    loudnessTruePeakDb: heard.loudnessTruePeakDb,
    loudnessMeasurementMediaId: heard.loudnessMeasurementMediaId,
    loudnessAnalysisStatus: heard.loudnessAnalysisStatus,
  } as Track
}

/** The card's linear gain: its volume, and its loudness gain when that was measured on this very file. */
export function trackGain(track: Track, loudnessEnabled = true): number {
  const ratio = Number(track.volumeRatio ?? 100)
  const mix = Number.isFinite(ratio) ? clamp(ratio, 0, 100) / 100 : 1
  const { loudnessGainDb: gain, loudnessTruePeakDb: peak } = track
  const measured =
    loudnessEnabled &&
    track.loudnessAnalysisStatus === 'measured' &&
    !!track.mediaId &&
    track.loudnessMeasurementMediaId === track.mediaId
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

/** When the sound that the decoder gives now reaches the envelope. */
export const heardNow = (context: BaseAudioContext) => audioNow(context) + HELD_SECONDS

/** Ends what the envelope does, at once or later. */
export function cancelRamp(deck: Deck, from = deck.envelope.context.currentTime): void {
  deck.seekTransition?.cancel()
  deck.rampToken += 1
  deck.rampTimer?.()
  deck.rampTimer = null
  holdParam(deck.envelope.gain, from)
}

/** Silence at once, without a click: the sound that is still held fades out, whatever happens to the decoder. */
export function silenceDeck(deck: Deck): void {
  cancelRamp(deck)
  const { gain, context } = deck.envelope
  if (gain.value === 0) {
    setParam(gain, 0, context.currentTime)
    return
  }
  const now = audioNow(context)
  gain.setValueAtTime(gain.value, now)
  gain.linearRampToValueAtTime(0, now + HELD_SECONDS)
}

/** Fades the envelope out; `onDone` is called once, when the audio clock has reached the end of the fade. */
function fadeAway(deck: Deck, length: number, onDone: () => void): void {
  if (length <= INSTANT_SECONDS) {
    silenceDeck(deck)
    onDone()
    return
  }
  cancelRamp(deck)
  const token = deck.rampToken
  const { gain, context } = deck.envelope
  const now = audioNow(context)
  scheduleFadeDown(gain, gain.value, 0, now, length)
  deck.rampTimer = whenAudioTimePassed(
    context,
    deck.timer,
    now + length,
    { pollMs: 4, standing: 'run' },
    () => {
      if (deck.rampToken !== token) return
      deck.rampTimer = null
      onDone()
    },
  )
}

/**
 * Stops a deck with a fade that never runs past the out point. Stops pressed during the fade join it:
 * `onStopped` is called once, with the mode that held at the end.
 */
export function stopDeckWithFade(
  deck: Deck,
  track: Track | undefined,
  fadeSeconds: number,
  mode: StopMode,
  onStopped: (mode: StopMode) => void,
  shortenExisting = false,
): void {
  if (deck.disposed) return
  if (mode === 'rewind') deck.markerPlayback?.cancel()
  else deck.markerPlayback?.pause()

  const { audio } = deck
  const now = deck.envelope.context.currentTime
  const remaining = track ? Math.max(0, cueEnd(track) - audio.currentTime) : 0
  const silent = deck.pending || audio.paused || audio.ended
  const fade = silent ? 0 : Math.min(seconds(fadeSeconds), remaining / safePlaybackRate(audio.playbackRate))
  const deadline = now + fade

  const running = deck.stopRequest
  if (running && fadeSeconds > 0) {
    if (mode === 'rewind') running.mode = 'rewind'
    if (shortenExisting && deadline < running.deadline - SHORTENING_MARGIN) {
      running.deadline = deadline
      deck.isFadingOut = fade > INSTANT_SECONDS
      fadeAway(deck, fade, running.finish)
    }
    return
  }

  deck.generation += 1
  const generation = deck.generation
  deck.pending = false
  deck.waiting = false
  const request: StopRequest = {
    mode,
    deadline,
    finish: () => {
      if (deck.disposed || deck.generation !== generation || deck.stopRequest !== request) return
      deck.stopRequest = undefined
      deck.playRequested = false
      deck.isFadingOut = false
      silenceDeck(deck)
      audio.pause()
      if (request.mode === 'rewind') audio.currentTime = track ? cueStart(track) : 0
      onStopped(request.mode)
    },
  }
  deck.stopRequest = request
  deck.markerPlayback?.refresh()
  deck.isFadingOut = fade > INSTANT_SECONDS
  fadeAway(deck, fade, request.finish)
}

/** What is left of the card, in real seconds. */
export function cueLeft(deck: Deck, track: Track) {
  const rate = safePlaybackRate(track.playbackRate)
  const position = deck.audio.currentTime
  const remaining = Math.max(0, cueEnd(track) - position) / rate
  const fadeOut = Math.min(seconds(track.fadeOut) / rate, remaining)
  const cut = fadeOut === 0 && isCut(track) ? CUT_SECONDS + CUT_MARGIN_SECONDS : 0
  /** Until the card's end begins to be heard. */
  const body = Math.max(0, remaining - fadeOut - cut)
  return { rate, position, remaining, fadeOut, cut, body, gain: trackGain(track, deck.loudnessEnabled) }
}

/** Schedules how the sound ends: the fade-out, or a short ramp where it is cut. */
export function scheduleTail(param: AudioParam, now: number, left: ReturnType<typeof cueLeft>): void {
  const { fadeOut, cut, body, gain } = left
  if (fadeOut > 0) {
    scheduleFadeDown(param, gain, 0, now + body, fadeOut)
  } else if (cut > 0) {
    param.setValueAtTime(gain, now + body)
    param.linearRampToValueAtTime(0, now + body + CUT_SECONDS)
  }
}

/**
 * Opens the envelope just before the decoder starts: an element may report its start after its first
 * samples, and the attack of a card would be cut off. A fade-in counts from here, too, unless the decoder has to
 * wait for its data. A decoder at rest gets its speed back, and sounds. Answers whether the sound has to rise from
 * silence.
 */
export function openEnvelope(deck: Deck, track: Track): boolean {
  const { audio, envelope, midway } = deck
  cancelRamp(deck)
  deck.fadeIn = null
  const inSilence = track.fadeIn > 0 || midway
  if (inSilence && !midway && audio.readyState >= HAVE_FUTURE_DATA) {
    scheduleCueEnvelope(deck, track)
  } else {
    const level = inSilence ? 0 : trackGain(track, deck.loudnessEnabled)
    setParam(envelope.gain, level, envelope.context.currentTime)
  }
  applyDecoderSettings(audio, track)
  return inSilence
}

/** Plans the envelope again once the decoder moves: it may have woken a moment later than its fade-in. */
export function confirmEnvelope(deck: Deck, track: Track): void {
  const fade = deck.fadeIn
  if (!fade) {
    scheduleCueEnvelope(deck, track, deck.midway ? RISE_SECONDS : 0)
    return
  }
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  cancelRamp(deck, now)
  const left = cueLeft(deck, track)
  const { rate, position, gain } = left
  const soon = position + RISE_SECONDS * rate
  if (soon < fade.until) {
    const level = (gain * (soon - fade.from)) / (fade.until - fade.from)
    param.linearRampToValueAtTime(Math.max(0, level), now + RISE_SECONDS)
  }
  param.linearRampToValueAtTime(gain, now + Math.max(RISE_SECONDS, (fade.until - position) / rate))
  scheduleTail(param, now, left)
}

/** Plans the whole envelope from the current position to the out point; `rise` is its shortest fade-in. */
export function scheduleCueEnvelope(deck: Deck, track: Track, rise = 0, silence = 0): void {
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  const start = now + silence
  cancelRamp(deck, start)
  const left = cueLeft(deck, track)
  const { rate, position, body, gain } = left
  const fadeIn = Math.min(Math.max(rise, seconds(track.fadeIn) / rate), Math.max(0, body - silence))
  deck.fadeIn = fadeIn > 0 ? { from: position, until: position + fadeIn * rate } : null
  setParam(param, fadeIn > 0 ? 0 : gain, start)
  if (fadeIn > 0) param.linearRampToValueAtTime(gain, start + fadeIn)
  scheduleTail(param, now, left)
}

/** Plans the envelope of a sounding deck again, from the level it has and without a new fade-in. */
export function continueCueEnvelope(deck: Deck, track: Track): void {
  cancelRamp(deck)
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  const left = cueLeft(deck, track)
  const { rate, position, remaining, body, gain } = left
  const from = param.value
  if (body < remaining && body <= 0.0005) {
    scheduleFadeDown(param, from, 0, now, remaining)
    return
  }
  const fadeInLeft = Math.max(0, (deck.fadeIn?.until ?? 0) - position) / rate
  param.setValueAtTime(from, now)
  param.linearRampToValueAtTime(gain, now + Math.min(body, Math.max(SETTLE_SECONDS, fadeInLeft)))
  scheduleTail(param, now, left)
}

/** True when the deck's loudness gate changed; a deck that was up to date stays up to date. */
export function setDeckLoudnessEnabled(deck: Deck, track: Track, enabled: boolean): boolean {
  if (deck.disposed || deck.loudnessEnabled === enabled) return false
  const heard = trackForDeck(deck, track)
  const upToDate = deck.appliedSettings === playbackSettingsKey(heard, deck.loudnessEnabled)
  deck.loudnessEnabled = enabled
  if (upToDate) deck.appliedSettings = playbackSettingsKey(heard, enabled)
  const sounds = !deck.audio.paused && !deck.pending && !deck.isFadingOut && !deck.stopRequest
  if (sounds && !deck.seekTransition) continueCueEnvelope(deck, heard)
  return true
}

/** The decoder's own settings: speed and pitch. */
export function applyDecoderSettings(audio: HTMLAudioElement, track: Track): void {
  audio.playbackRate = safePlaybackRate(track.playbackRate)
  audio.preservesPitch = track.preservePitch !== false
}

/** Makes a deck follow its card after an edit; nothing happens while it is up to date. */
export function applyDeckSettings(deck: Deck, track: Track): void {
  const heard = trackForDeck(deck, track)
  const key = playbackSettingsKey(heard, deck.loudnessEnabled)
  if (deck.disposed || deck.appliedSettings === key) return
  deck.appliedSettings = key
  applyDecoderSettings(deck.audio, heard)
  if (deck.audio.paused) {
    if (!deck.pending) silenceDeck(deck)
  } else if (!deck.isFadingOut && !deck.pending && !deck.seekTransition) {
    continueCueEnvelope(deck, heard)
  }
  deck.armCueEnd()
}

/** True once per start, when the deck really sounds. */
export function confirmPlaybackHistory(deck: Deck): boolean {
  const sounds =
    !deck.disposed &&
    !deck.pending &&
    !deck.stopRequest &&
    deck.playRequested &&
    !deck.audio.paused &&
    deck.audio.readyState >= HAVE_FUTURE_DATA
  if (!sounds || deck.playedGeneration === deck.generation) return false
  deck.playedGeneration = deck.generation
  return true
}
