import { safePlaybackRate } from '#shared/audio/playback-rate'
import { cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { applyDecoderSettings, HELD_SECONDS } from '../decoders/decoder'
import { audioNow, holdParam, scheduleFadeDown, setParam, valueNow } from '../params'
import type { Deck } from './deck'
import { trackGain } from './gain'
import { heardNow, steadyEnd } from './media-clock'
import { passEnd, passLength } from './pass'

/** Ramp to silence where a card without a fade-out is cut: its out point, or the end of a loop's pass. */
const CUT_SECONDS = 0.005
/** The ramp has ended this long before the out point, where the decoder may be stopped or turned back. */
const CUT_MARGIN_SECONDS = 0.004
/** Rise where the sound may begin in the middle of a wave. */
export const RISE_SECONDS = 0.005
/** Shortest glide of a re-planned envelope to its new level. */
const SETTLE_SECONDS = 0.03

/** A length that may come out of a damaged file. */
export const seconds = (value: number) => (Number.isFinite(value) ? Math.max(0, value) : 0)

/** Ends what the envelope does, at once or later. */
export function cancelRamp(deck: Deck, from = deck.envelope.context.currentTime): void {
  deck.seekTransition?.cancel()
  deck.rampToken += 1
  deck.rampTimer?.()
  deck.rampTimer = null
  deck.plannedPass = null
  deck.knownEnd = null
  holdParam(deck.envelope.gain, from)
}

/** Silence at once, without a click: the sound that is still held fades out, whatever happens to the decoder. */
export function silenceDeck(deck: Deck): void {
  // It falls already. Planned again, the fall could begin with a level that is a moment old.
  if (deck.silencedBy === deck.rampToken) return
  cancelRamp(deck)
  deck.silencedBy = deck.rampToken
  const { gain, context } = deck.envelope
  if (gain.value === 0) {
    setParam(gain, 0, context.currentTime)
    return
  }
  const now = audioNow(context)
  gain.setValueAtTime(gain.value, now)
  gain.linearRampToValueAtTime(0, now + HELD_SECONDS)
}

/** What is to be heard of a pass that still lasts so long, in real seconds. */
function passParts(deck: Deck, track: Track, remaining: number, isCut: boolean) {
  const rate = safePlaybackRate(track.playbackRate)
  const fadeOut = Math.min(seconds(track.fadeOut) / rate, remaining)
  const cut = fadeOut === 0 && isCut ? CUT_SECONDS + CUT_MARGIN_SECONDS : 0
  /** Until its end begins to be heard. */
  const body = Math.max(0, remaining - fadeOut - cut)
  return { rate, remaining, fadeOut, cut, body, gain: trackGain(track, deck.loudnessEnabled) }
}

/** What is left of the card, or of the present pass of a loop. */
export function cueLeft(deck: Deck, track: Track, now?: number) {
  const { left, sound } = passEnd(deck, track, now)
  const { decoder, position } = deck
  const turns = sound === 'runs on' && track.loop
  // A loop that was switched off too late has one more pass.
  const more = sound === 'runs on' && !track.loop ? passLength(decoder, track) : 0
  const isCut = turns ? track.fadeIn > 0 : sound !== 'runs out'
  return { position, ...passParts(deck, track, Math.max(0, left) + more, isCut) }
}

/** How much the fade-out leaves of the sound so long before its end, in real seconds. A longer one begins with the card. */
export function fadedTo(deck: Deck, track: Track, left: number): number {
  const wanted = seconds(track.fadeOut) / safePlaybackRate(track.playbackRate)
  const length = Math.min(wanted, passLength(deck.decoder, track))
  return left < length ? (left / length) ** 2 : 1
}

/** Schedules how the sound ends: the fade-out, or a short ramp where it is cut. */
export function scheduleTail(param: AudioParam, now: number, left: ReturnType<typeof passParts>): void {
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
 * samples, and the attack of a card would be cut off. A fade-in counts from here, too. A decoder at rest gets its
 * speed back, and sounds. Answers whether the sound fades in.
 */
export function openEnvelope(deck: Deck, track: Track): boolean {
  const { audio, envelope } = deck
  cancelRamp(deck)
  deck.fadeIn = null
  const fades = track.fadeIn > 0
  if (fades) scheduleCueEnvelope(deck, track)
  else setParam(envelope.gain, trackGain(track, deck.loudnessEnabled), envelope.context.currentTime)
  applyDecoderSettings(audio, track)
  return fades
}

/**
 * The same for a card that another computer plays already: it begins at the level that it has there. The position is that
 * at which its fade-in ends; 0 without one.
 */
export function joinEnvelope(deck: Deck, track: Track, fadeInUntil: number): boolean {
  cancelRamp(deck)
  const { position, remaining, gain } = cueLeft(deck, track)
  const length = seconds(track.fadeIn)
  const rises = length > 0 && fadeInUntil > position
  const from = fadeInUntil - length
  deck.fadeIn = rises ? { from, until: fadeInUntil } : null
  const risen = rises ? Math.max(0, (position - from) / length) : 1
  const level = gain * Math.min(risen, fadedTo(deck, track, remaining))
  setParam(deck.envelope.gain, level, deck.envelope.context.currentTime)
  applyDecoderSettings(deck.audio, track)
  return true
}

/** Plans the envelope again once the decoder moves: it may have woken a moment later than its fade-in. */
export function confirmEnvelope(deck: Deck, track: Track): void {
  const { fadeIn: fade, position } = deck
  const rate = safePlaybackRate(track.playbackRate)
  const soon = position + RISE_SECONDS * rate
  if (!fade || soon >= fade.until) {
    continueCueEnvelope(deck, track)
    return
  }
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  cancelRamp(deck, now)
  const left = cueLeft(deck, track)
  const level = (left.gain * (soon - fade.from)) / (fade.until - fade.from)
  param.linearRampToValueAtTime(Math.max(0, level), now + RISE_SECONDS)
  param.linearRampToValueAtTime(left.gain, now + Math.min((fade.until - position) / rate, left.body))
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
  const from = position + silence * rate
  deck.fadeIn = fadeIn > 0 ? { from, until: from + fadeIn * rate } : null
  setParam(param, fadeIn > 0 ? 0 : gain, start)
  // Later than the end of the card begins, and be it by a rounded bit, the ramp would be a step.
  if (fadeIn > 0) param.linearRampToValueAtTime(gain, Math.min(start + fadeIn, now + body))
  scheduleTail(param, now, left)
}

/** A loop has turned by itself: the new pass has the fade-in that was planned for it. */
export function notePassFadeIn(deck: Deck, track: Track): void {
  const from = cueStart(track)
  const length = seconds(track.fadeIn)
  deck.fadeIn = length > 0 ? { from, until: from + length } : null
}

/** Plans the envelope of a sounding deck again, from the level it has and without a new fade-in. */
export function continueCueEnvelope(deck: Deck, track: Track): void {
  const { knownEnd } = deck
  cancelRamp(deck)
  // Only its envelope is another one: the passes end when they would have.
  deck.knownEnd = knownEnd
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  const left = cueLeft(deck, track, now)
  const { rate, position, remaining, body, gain } = left
  const from = valueNow(param, context)
  if (body < remaining && body <= 0.0005) {
    scheduleFadeDown(param, from, 0, now, remaining)
  } else {
    const fadeInLeft = Math.max(0, (deck.fadeIn?.until ?? 0) - position) / rate
    param.setValueAtTime(from, now)
    param.linearRampToValueAtTime(gain, now + Math.min(body, Math.max(SETTLE_SECONDS, fadeInLeft)))
    scheduleTail(param, now, left)
  }
  // Up to the turn, nobody else plans the next decoder's first pass.
  if (deck.exchange?.certain) planPasses(deck, track)
}

/** The page may sleep so long without harm to a fade. */
const AHEAD_SECONDS = 1

/** Plans how the coming passes of a loop begin and end: the decoder turns by itself, also while the page sleeps. */
export function planPasses(deck: Deck, track: Track): void {
  const hasFades = track.fadeIn > 0 || track.fadeOut > 0
  if (!track.loop || !hasFades || deck.stopRequest || deck.seekTransition) return
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  const { left, sound } = passEnd(deck, track, now)
  if (sound !== 'runs on') return
  const length = passLength((deck.exchange?.certain && deck.next) || deck.decoder, track)
  if (!(length > 0)) return
  const end = steadyEnd(deck, now + Math.max(0, left), length)
  const parts = passParts(deck, track, length, track.fadeIn > 0)
  const fadeIn = Math.min(seconds(track.fadeIn) / parts.rate, parts.body)
  for (let pass = (deck.plannedPass ?? deck.pass) + 1; ; pass++) {
    const begin = end + (pass - deck.pass - 1) * length
    if (begin > now + AHEAD_SECONDS) return
    // What is left of the fade-out before it would come after it, and silence this pass. A fade-in that reaches as far
    // is cut short here: without any end, it would fall silent at once.
    holdParam(param, begin)
    param.setValueAtTime(fadeIn > 0 ? 0 : parts.gain, begin)
    if (fadeIn > 0) param.linearRampToValueAtTime(parts.gain, begin + fadeIn)
    scheduleTail(param, begin, parts)
    deck.plannedPass = pass
  }
}
