import { safePlaybackRate } from '#shared/audio/playback-rate'
import { Scope } from '#shared/scope'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { type Decoder, HELD_SECONDS } from '../decoders/decoder'
import { audioNow, scheduleFall, setParam, valueNow, whenAudioTimePassed } from '../params'
import { type Deck, HAVE_FUTURE_DATA, type SeekTransition } from './deck'
import { cancelRamp, cueLeft, fadedTo, RISE_SECONDS, scheduleCueEnvelope, scheduleTail } from './envelope'
import { dropNext, isReady, replaceDecoder } from './exchange'
import { playbackSettingsKey } from './gain'
import { heardNow } from './media-clock'
import { OLD_PLACE_SECONDS } from './rest'

/** Dip to silence before the decoder moves. */
const FADE_OUT_SECONDS = 0.016
/** Rise after it has arrived. */
const FADE_IN_SECONDS = 0.06
/** Longest wait for the decoder to arrive. */
const SEEK_TIMEOUT_MS = 5000
const EASE_SEGMENTS = 8
const LOOK_MS = 4
/** More than a media element rounds its position. */
const MOVED_SECONDS = 0.002
/** How far the decoder may stand from where it should be and still count as arrived. */
const ARRIVAL_WINDOW = 0.5
/** So much later a decoder that was moved is heard, when nothing holds it up. */
const WAY_SECONDS = 0.02
/** Further behind a clock that ran on meanwhile, it is moved again, still in silence. */
const LATE_SECONDS = 0.06
const MOST_MOVES = 3

export interface SeekOptions {
  /** Whether the caller still owns this seek. */
  current(): boolean
  /** The card as heard, read fresh at each use. */
  track(): Track
  /** The decoder has been asked to move there. */
  committed?(position: number): void
  /** The seek cannot complete. */
  failed?(): void
}

/** A ramp without corners at either end. */
function easeSeekGain(param: AudioParam, from: number, to: number, start: number, duration: number): void {
  for (let step = 1; step <= EASE_SEGMENTS; step++) {
    const u = step / EASE_SEGMENTS
    param.linearRampToValueAtTime(from + (to - from) * u * u * (3 - 2 * u), start + duration * u)
  }
}

/**
 * Moves a sounding deck: dip, move in silence, wait until the decoder really plays there, rise. A place that runs on,
 * such as a clock's, is asked for each time that it is needed.
 */
export function seekDeckSmoothly(deck: Deck, place: number | (() => number), options: SeekOptions): void {
  const runsOn = typeof place === 'function'
  if (!runsOn && !Number.isFinite(place)) return
  let moves = 0
  moveDecoder(deck, options, {
    mayReplace: true,
    dipSeconds: FADE_OUT_SECONDS,
    target() {
      const track = options.track()
      const wanted = runsOn ? place() + WAY_SECONDS : place
      const position = Math.min(cueEnd(track), Math.max(cueStart(track), wanted))
      return track.loop && position >= cueEnd(track) ? cueStart(track) : position
    },
    missed() {
      moves += 1
      return runsOn && moves < MOST_MOVES && place() - deck.position > LATE_SECONDS
    },
    announce: () => deck.markerPlayback?.beforeSeek(),
    rise: () => scheduleSeekArrival(deck, options.track()),
  })
}

/**
 * Begins the next pass of a card whose envelope has just ended in silence. Turned back before it runs dry, the
 * decoder goes on almost without a hole; left to loop by itself, it would pause and click at each pass.
 */
export function loopDeckSmoothly(deck: Deck, options: SeekOptions): void {
  moveDecoder(deck, options, {
    mayReplace: false,
    dipSeconds: HELD_SECONDS,
    target: () => cueStart(options.track()),
    announce: () => deck.markerPlayback?.loop(),
    rise() {
      const track = options.track()
      scheduleCueEnvelope(deck, track, RISE_SECONDS, OLD_PLACE_SECONDS)
      deck.appliedSettings = playbackSettingsKey(track, deck.loudnessEnabled)
    },
  })
}

interface Move {
  /** In this silence, a decoder in the form that the card wants may take over. */
  mayReplace: boolean
  dipSeconds: number
  target(): number
  /** It has arrived too late: the target is elsewhere by now. */
  missed?(): boolean
  /** The decoder is about to be moved. */
  announce(): void
  /** The decoder plays at the new place. */
  rise(): void
}

function moveDecoder(deck: Deck, options: SeekOptions, move: Move): void {
  deck.exchange?.cancel()
  cancelRamp(deck)
  const { envelope, generation, sourceUrl } = deck
  const { gain, context } = envelope
  const scope = new Scope()
  const transition: SeekTransition = { phase: 'fading-out', cancel: () => end() }
  const end = () => {
    scope.dispose()
    if (deck.seekTransition === transition) deck.seekTransition = undefined
  }
  const owned = () =>
    deck.seekTransition === transition &&
    deck.generation === generation &&
    deck.sourceUrl === sourceUrl &&
    !deck.disposed &&
    deck.playRequested &&
    !deck.stopRequest &&
    !deck.audio.paused &&
    !deck.audio.ended &&
    options.current()
  const fail = () => {
    const report = owned()
    end()
    if (report) options.failed?.()
  }

  let committedAt = 0
  /** Another decoder has taken over: it starts at the new place. */
  let replaced = false
  const arrived = (): boolean => {
    const { audio } = deck
    if (transition.phase !== 'seeking' || audio.seeking || deck.waiting) return false
    if (audio.readyState < HAVE_FUTURE_DATA) return false
    const advance = deck.decoder.played
    if (replaced && !(advance > MOVED_SECONDS)) return false
    const played = (context.currentTime - committedAt) * safePlaybackRate(audio.playbackRate)
    return advance >= -ARRIVAL_WINDOW && advance <= Math.max(ARRIVAL_WINDOW, played + 0.1)
  }
  const checkArrival = () => {
    if (!owned()) {
      end()
    } else if (arrived()) {
      if (move.missed?.()) return go()
      end()
      move.rise()
      deck.armCueEnd()
    }
  }

  const commit = () => {
    if (!owned()) {
      end()
      return
    }
    transition.phase = 'seeking'
    deck.endTimer?.()
    deck.endTimer = null
    const other = move.mayReplace ? betterDecoder(deck, options.track(), move.target()) : null
    if (other) {
      setParam(other.gate.gain, 1, context.currentTime)
      replaceDecoder(deck, other)
      replaced = true
    }
    const { audio } = deck
    for (const event of ['seeked', 'canplay', 'playing']) {
      audio.addEventListener(event, checkArrival)
      scope.add(() => audio.removeEventListener(event, checkArrival))
    }
    scope.add(
      deck.timer(SEEK_TIMEOUT_MS, () => {
        checkArrival()
        if (deck.seekTransition === transition) fail()
      }),
    )
    go()
  }

  const go = () => {
    const target = move.target()
    committedAt = context.currentTime
    try {
      move.announce()
      deck.moveTo(target)
      // One that has taken over waits for its start.
      if (deck.audio.paused) start()
    } catch {
      fail()
      return
    }
    options.committed?.(target)
    checkArrival()
  }

  const start = () => {
    deck.audio.play().catch(() => {})
    // No event tells when it really moves.
    const look = () => {
      checkArrival()
      if (deck.seekTransition === transition) scope.add(deck.timer(LOOK_MS, look))
    }
    look()
  }

  deck.seekTransition = transition
  const now = audioNow(context)
  const level = valueNow(gain, context)
  gain.setValueAtTime(level, now)
  easeSeekGain(gain, level, 0, now, move.dipSeconds)
  // What is held covers the rest of the dip.
  const leave = now + (move.dipSeconds - HELD_SECONDS)
  scope.add(whenAudioTimePassed(context, deck.timer, leave, { pollMs: 2, standing: 'run' }, commit))
}

/** The one that waits for its turn, or any that reaches a place which the present one doesn't hold. */
function betterDecoder(deck: Deck, track: Track, target: number): Decoder | null {
  const { decoder, next, open } = deck
  if (isReady(next) && next.holds(target)) return next
  const wantsFile = isReady(next) && !next.range
  if (wantsFile) dropNext(deck)
  return decoder.holds(target) && !wantsFile ? null : open(track, null, target)
}

/**
 * Plans the envelope from silence after the decoder has arrived, inside the card's fade-out too. It rises when the
 * graph holds nothing of the old place any more.
 */
function scheduleSeekArrival(deck: Deck, track: Track): void {
  const { gain: param, context } = deck.envelope
  const now = heardNow(context)
  const start = now + OLD_PLACE_SECONDS
  cancelRamp(deck, start)
  const left = cueLeft(deck, track)
  const { remaining, fadeOut, cut, body, gain } = left
  // A pass that nothing ends runs on into the next one, and nobody else would let that be heard.
  const room = fadeOut + cut > 0 ? body - OLD_PLACE_SECONDS : FADE_IN_SECONDS
  deck.fadeIn = null
  deck.appliedSettings = playbackSettingsKey(track, deck.loudnessEnabled)
  setParam(param, 0, start)
  if (room > 0) {
    easeSeekGain(param, 0, gain, start, Math.min(FADE_IN_SECONDS, room))
    scheduleTail(param, now, left)
  } else if (fadeOut > 0 && remaining > OLD_PLACE_SECONDS) {
    const rise = Math.min(FADE_IN_SECONDS, (remaining - OLD_PLACE_SECONDS) / 2)
    const tail = remaining - OLD_PLACE_SECONDS - rise
    const level = gain * fadedTo(deck, track, tail)
    easeSeekGain(param, 0, level, start, rise)
    scheduleFall(param, level, 0, start + rise, tail)
  }
}
