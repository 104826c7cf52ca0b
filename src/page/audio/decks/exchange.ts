import { safePlaybackRate } from '#shared/audio/playback-rate'
import { Scope } from '#shared/scope'
import { cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import { type Decoder, HELD_SECONDS } from '../decoders/decoder'
import { type LoopRange, sameRange } from '../decoders/loop-file'
import { audioNow, setParam, whenAudioTimePassed } from '../params'
import { type Deck, type Exchange, HAVE_FUTURE_DATA } from './deck'
import { continueCueEnvelope } from './envelope'
import { aheadAtStart, heardNow } from './media-clock'
import { endOfPass, passEnd } from './pass'

/** The next decoder is started so long before the turn, unheard. */
const AHEAD_SECONDS = 0.3
/** With less time left, the turn belongs to the present decoder. */
const LEAST_SECONDS = 0.1
/** By then the media clock tells when the decoder really woke. */
const LOOK_MS = 60
/** The audio thread wakes a decoder between two of its smallest pieces. */
const PIECE_FRAMES = 128

const LOOK_AGAIN_MS = 4
const LOOKS = 3

export const isReady = (decoder: Decoder | null): decoder is Decoder =>
  decoder !== null && !decoder.audio.error && decoder.audio.readyState >= HAVE_FUTURE_DATA

/** Opens the form that a sounding card wants now, beside the one that is heard. */
export function prepareNext(deck: Deck, track: Track, range: LoopRange | null): void {
  if (deck.next && sameRange(deck.next.range, range)) return
  dropNext(deck)
  const next = deck.open(track, range, cueStart(track))
  next.gate.gain.value = 0
  next.audio.oncanplay = () => deck.armCueEnd()
  deck.next = next
}

export function dropNext(deck: Deck): void {
  deck.next?.release()
  deck.next?.disconnect()
  deck.next = null
}

/** Puts another decoder into the place of the present one, whose sound has ended or is about to. */
export function replaceDecoder(deck: Deck, next: Decoder, pass = deck.pass): void {
  const { decoder: last, envelope } = deck
  const { context } = envelope
  deck.stopListening()
  next.countFrom(pass)
  deck.decoder = next
  if (deck.next === next) deck.next = null
  deck.stopListening = deck.listen(next.audio)
  deck.markerPlayback?.follow(next.audio)
  last.release()
  const silent = context.currentTime + HELD_SECONDS
  whenAudioTimePassed(context, deck.timer, silent, { pollMs: LOOK_AGAIN_MS, standing: 'run' }, () =>
    last.disconnect(),
  )
}

/**
 * Lets the next decoder take over where the present pass ends, without a hole: it is started before that, and its
 * sound waits. `latest` is the card as heard.
 */
export function exchangeAtTurn(deck: Deck, latest: () => Track): void {
  const { decoder: last, next, envelope } = deck
  if (!next) return
  const { context } = envelope
  const frame = 1 / context.sampleRate
  const { pass } = deck
  const scope = new Scope()
  const exchange: Exchange = {
    certain: false,
    end: endOfPass(last, latest()),
    turn: Number.POSITIVE_INFINITY,
    cancel() {
      // Behind the turn, the sound is the next one's already.
      if (exchange.certain && context.currentTime >= exchange.turn) return take()
      scope.dispose()
      deck.exchange = undefined
      setParam(last.gate.gain, 1, context.currentTime)
      setParam(next.gate.gain, 0, context.currentTime)
      next.audio.pause()
      next.moveTo(cueStart(latest()))
    },
  }
  const giveUp = () => {
    exchange.cancel()
    deck.armCueEnd()
  }
  const goOn = (moment: number, step: () => void) =>
    scope.add(
      whenAudioTimePassed(context, deck.timer, moment, { pollMs: LOOK_AGAIN_MS, standing: 'wait' }, step),
    )

  /** Right after the audio thread has worked, the media clock lags behind it: the earliest of some looks is right. */
  const measure = (look: () => number, use: (moment: number) => void, looks: readonly number[] = []) => {
    const seen = [...looks, look()]
    if (seen.length === LOOKS) use(Math.min(...seen))
    else scope.add(deck.timer(LOOK_AGAIN_MS, () => measure(look, use, seen)))
  }

  // In both, the audio clock comes first: it stands still while the position is read.
  const passEnds = () => heardNow(context) + passEnd(deck, latest()).left
  const nextWoke = () =>
    audioNow(context) - (next.played + aheadAtStart(latest())) / safePlaybackRate(next.audio.playbackRate)

  const start = () => {
    const began = audioNow(context)
    if (exchange.turn - began < LEAST_SECONDS) return giveUp()
    next.audio.play().catch(() => {})
    next.hold(exchange.turn - began)
    scope.add(deck.timer(LOOK_MS, () => measure(nextWoke, (woke) => settle(began, woke))))
  }
  const settle = (began: number, woke: number) => {
    const { turn } = exchange
    const piece = PIECE_FRAMES * frame
    const wait = turn - began - Math.max(0, Math.round((woke - began) / piece)) * piece
    const left = turn - context.currentTime
    if (!(next.played > 0) || wait < HELD_SECONDS || left < HELD_SECONDS) return giveUp()
    next.hold(wait)
    // Between two frames, or it would be chance which of them is the first.
    last.gate.gain.setValueAtTime(0, turn - frame / 2)
    next.gate.gain.setValueAtTime(1, turn - frame / 2)
    exchange.certain = true
    deck.knownEnd = { pass, at: turn }
    if (!deck.isFadingOut && !deck.stopRequest) {
      // Without the cut that a decoder needs which is turned back.
      continueCueEnvelope(deck, latest())
    }
    goOn(turn, take)
  }
  const take = () => {
    scope.dispose()
    deck.exchange = undefined
    replaceDecoder(deck, next, pass + 1)
    // Nobody heard before the turn that it had failed, or has no data. Where neither is so, these do nothing.
    next.audio.onerror?.('')
    next.audio.onwaiting?.(new Event('waiting'))
    deck.armCueEnd()
  }

  deck.exchange = exchange
  measure(passEnds, (end) => {
    exchange.turn = Math.round(end / frame) * frame
    goOn(exchange.turn - AHEAD_SECONDS, start)
  })
}
