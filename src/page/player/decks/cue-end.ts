import { safePlaybackRate } from '#shared/audio/playback-rate'
import { CUE_END_TOLERANCE, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import {
  confirmEnvelope,
  notePassFadeIn,
  planPasses,
  scheduleCueEnvelope,
  silenceDeck,
} from '../../audio/decks/envelope'
import { exchangeAtTurn, isReady, replaceDecoder } from '../../audio/decks/exchange'
import { keepForm } from '../../audio/decks/form'
import { playbackSettingsKey } from '../../audio/decks/gain'
import { type PassEnd, passEnd, passLength } from '../../audio/decks/pass'
import { loopDeckSmoothly } from '../../audio/decks/seek'
import type { PlayerCore } from '../core/core'
import { type DeckCard, loops } from './deck-card'
import { seekSounding } from './moved-positions'

/** The timer wakes this much media time before the out point, and then asks the media clock. */
const EARLY_WAKE = 0.03
const CLOSE_RANGE = 0.06
const CLOSE_POLL_MS = 3
/** What happens at a turn is prepared so long before it, in real seconds. */
const TURN_AHEAD = 0.5
/** The timer looks so long after a moment that the media clock has passed it. */
const TURN_PASSED_MS = 2
const LOOP_FAILED = '循环重播失败，请检查音频输出'

export interface CueEnd {
  /** Looks where the card is, and wakes again when it has come to its end or to a turn. */
  arm(): void
  disarm(): void
  /** The media element has come to the end of its file. */
  fileEnded(): void
  /** The repeated file has failed: the card goes on with the file itself. */
  playFile(): void
}

/** Finds the out point on time, and loops or ends the card there. */
export function createCueEnd(core: PlayerCore, card: DeckCard): CueEnd {
  const { env, store, moments, loopFiles, ops } = core
  const { id, deck, isCurrent, latest, heard, isPrimary } = card

  const disarm = () => {
    deck.endTimer?.()
    deck.endTimer = null
  }

  function arm(): void {
    disarm()
    if (!isCurrent() || deck.audio.paused || deck.waiting || deck.exchange) return
    if (deck.seekTransition?.phase === 'seeking') return
    const track = heard()
    keepForm(loopFiles, deck, heard)
    tellTurn(track)
    const end = passEnd(deck, track)
    if (end.sound !== 'runs on' && mediaSeconds(end.left) <= CUE_END_TOLERANCE) {
      reachEnd(track)
      return
    }
    planPasses(deck, track)
    const prepares = replaceAt(track, end.left)
    if (!deck.exchange) deck.endTimer = env.timer(wakeIn(end, prepares), arm)
  }

  const mediaSeconds = (left: number) => left * safePlaybackRate(deck.audio.playbackRate)

  function tellTurn(track: Track): void {
    if (deck.pass === deck.knownPass || deck.pass > deck.lastPass) return
    deck.knownPass = deck.pass
    notePassFadeIn(deck, track)
    deck.markerPlayback?.refresh()
    if (loops(track) && isPrimary()) ops.transportChanged()
  }

  function wakeIn({ left, sound }: PassEnd, prepares: boolean): number {
    if (prepares && left > TURN_AHEAD) return (left - TURN_AHEAD) * 1000 + TURN_PASSED_MS
    if (sound === 'runs on') return Math.max(0, left) * 1000 + TURN_PASSED_MS
    const media = mediaSeconds(left)
    return media > CLOSE_RANGE ? (media - EARLY_WAKE) * 1000 * (left / media) : CLOSE_POLL_MS
  }

  /** Lets a decoder in a better form take over: at the coming turn, or in a dip. True: the turn has to be prepared. */
  function replaceAt(track: Track, left: number): boolean {
    const { next } = deck
    const fades = track.fadeIn > 0 || track.fadeOut > 0
    if (!next || deck.stopRequest || deck.seekTransition) return fades
    const atTurn = loops(track) && passLength(next, track) > TURN_AHEAD
    if (isReady(next) && !atTurn) seekSounding(core, track, deck, deck.position)
    else if (isReady(next) && left <= TURN_AHEAD) exchangeAtTurn(deck, heard)
    return true
  }

  function reachEnd(track: Track): void {
    if (deck.stopRequest) {
      if (!deck.audio.paused) deck.stopRequest.finish()
      return
    }
    if (!deck.playRequested || deck.audio.paused || deck.isFadingOut) return
    if (!loops(track)) endCard(track)
    else if (!deck.seekTransition) turnBack(track)
  }

  function turnBack(track: Track): void {
    if (deck.decoder.range) {
      seekSounding(core, track, deck, cueStart(track))
      return
    }
    loopDeckSmoothly(deck, {
      current: isCurrent,
      track: heard,
      failed: () => ops.failPlayback(latest(), deck, LOOP_FAILED),
    })
  }

  function endCard(track: Track): void {
    const { generation } = deck
    const wasPrimary = store.get().playingId === id
    deck.markerPlayback?.finish()
    deck.playRequested = false
    // A range too short to hear is over before its start is.
    deck.pending = false
    // In one go: what follows goes by records of this card, which are tidied away once it is silent.
    store.batch(() => {
      rewind(track)
      moments.tell('ended', { id, bus: deck.outputBus })
      if (wasPrimary) ops.handoffPrimary(id)
      void ops.advanceSequential(id, generation)
    })
  }

  function rewind(track: Track): void {
    silenceDeck(deck)
    deck.pause()
    deck.moveTo(cueStart(track))
    ops.removePlaying(id)
  }

  /** Starts a decoder that stands, whose envelope is planned. */
  function playOn(track: Track): void {
    const { generation } = deck
    deck.appliedSettings = playbackSettingsKey(track, deck.loudnessEnabled)
    deck.audio.play().catch(() => {
      if (isCurrent() && deck.generation === generation) ops.failPlayback(latest(), deck, LOOP_FAILED)
    })
  }

  return {
    arm,
    disarm,
    fileEnded() {
      const track = heard()
      if (deck.stopRequest) deck.stopRequest.finish()
      else if (!loops(track)) endCard(track)
      else {
        // The page came too late to turn the decoder back, or a day is over.
        deck.markerPlayback?.loop()
        silenceDeck(deck)
        deck.moveTo(cueStart(track))
        scheduleCueEnvelope(deck, track)
        playOn(track)
      }
    },
    playFile() {
      const track = heard()
      silenceDeck(deck)
      replaceDecoder(deck, deck.open(track, null, deck.position))
      // The card has begun already: it goes on as loud as it was.
      confirmEnvelope(deck, track)
      playOn(track)
    },
  }
}
