import { cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { audioNow, scheduleFadeDown, valueNow, whenAudioTimePassed } from '../params'
import { type Deck, nextGeneration, type StopMode, type StopRequest } from './deck'
import { cancelRamp, seconds, silenceDeck } from './envelope'
import { passEnd } from './pass'
import { sounds } from './questions'

/** A ramp of at most this length is a switch. */
const INSTANT_SECONDS = 0.01
/** A second stop shortens a running fade only by more than this. */
const SHORTENING_MARGIN = 0.001

/** Until the card has to be silent, in real seconds: a loop that turns by itself has no end. */
function silentIn(deck: Deck, track: Track): number {
  const { left, sound } = passEnd(deck, track)
  return sound === 'runs on' ? Number.POSITIVE_INFINITY : Math.max(0, left)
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
  scheduleFadeDown(gain, valueNow(gain, context), 0, now, length)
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
 * Stops a deck with a fade that never runs past the end of the card, which a loop doesn't have. Stops pressed during the fade join it:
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

  const now = deck.envelope.context.currentTime
  const fade = !sounds(deck) || !track ? 0 : Math.min(seconds(fadeSeconds), silentIn(deck, track))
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

  deck.generation = nextGeneration()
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
      deck.pause()
      if (request.mode === 'rewind') deck.moveTo(track ? cueStart(track) : 0)
      onStopped(request.mode)
    },
  }
  deck.stopRequest = request
  deck.markerPlayback?.refresh()
  deck.isFadingOut = fade > INSTANT_SECONDS
  fadeAway(deck, fade, request.finish)
}
