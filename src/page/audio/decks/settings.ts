import { safePlaybackRate } from '#shared/audio/playback-rate'
import type { Track } from '#shared/show/records'
import { applyDecoderSettings } from '../decoders/decoder'
import type { Deck } from './deck'
import { continueCueEnvelope, silenceDeck } from './envelope'
import { playbackSettingsKey, trackForDeck } from './gain'
import { endOfPass, passEnd } from './pass'

/** True when the deck's loudness gate changed; a deck that was up to date stays up to date. */
export function setDeckLoudnessEnabled(deck: Deck, track: Track, enabled: boolean): boolean {
  if (deck.disposed || deck.loudnessEnabled === enabled) return false
  const heard = trackForDeck(deck, track)
  const upToDate = deck.appliedSettings === playbackSettingsKey(heard, deck.loudnessEnabled)
  deck.loudnessEnabled = enabled
  if (upToDate) deck.appliedSettings = playbackSettingsKey(heard, enabled)
  const sounds = !deck.audio.paused && !deck.pending && !deck.isFadingOut && !deck.stopRequest
  if (sounds && !deck.seekTransition) continueCueEnvelope(deck, heard)
  deck.armCueEnd()
  return true
}

/** Makes a deck follow its card after an edit; nothing happens while it is up to date. */
export function applyDeckSettings(deck: Deck, track: Track): void {
  const heard = trackForDeck(deck, track)
  const key = playbackSettingsKey(heard, deck.loudnessEnabled)
  if (deck.disposed || deck.appliedSettings === key) return
  deck.appliedSettings = key
  // At another speed, or with another out point, the turn to another decoder comes at another moment.
  const { exchange } = deck
  const changesSpeed = deck.audio.playbackRate !== safePlaybackRate(heard.playbackRate)
  const movesEnd = exchange && !exchange.certain && exchange.end !== endOfPass(deck.decoder, heard)
  if (changesSpeed || movesEnd) exchange?.cancel()
  applyDecoderSettings(deck.audio, heard)
  if (deck.next) applyDecoderSettings(deck.next.audio, heard)
  followLoop(deck, heard)
  if (deck.audio.paused) {
    if (!deck.pending) silenceDeck(deck)
  } else if (!deck.isFadingOut && !deck.pending && !deck.seekTransition) {
    if (changesSpeed) deck.knownEnd = null
    continueCueEnvelope(deck, heard)
  }
  deck.armCueEnd()
}

/** Closer to its end than this, a pass can't become the last one any more. */
const TOO_LATE_SECONDS = 0.02

/** A loop that is switched off ends with the pass that is heard. */
function followLoop(deck: Deck, track: Track): void {
  if (track.loop) {
    deck.lastPass = Number.POSITIVE_INFINITY
  } else if (deck.lastPass === Number.POSITIVE_INFINITY) {
    const { left, sound } = passEnd(deck, track)
    const tooLate = sound === 'runs on' && !deck.audio.paused && left < TOO_LATE_SECONDS
    deck.lastPass = deck.pass + (tooLate ? 1 : 0)
  }
}
