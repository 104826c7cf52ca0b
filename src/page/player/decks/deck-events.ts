import { safePlaybackRate } from '#shared/audio/playback-rate'
import { cueEnd, cueStart } from '#shared/show/cue-range'
import type { Track } from '#shared/show/records'
import type { Deck } from '../../audio/decks/deck'
import { cancelRamp, continueCueEnvelope, scheduleCueEnvelope, silenceDeck } from '../../audio/decks/envelope'
import { playbackSettingsKey, trackForDeck } from '../../audio/decks/gain'
import { loopDeckSmoothly } from '../../audio/decks/seek'
import { observeMediaDiagnostics, recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import { type PlayerCore, primaryOf } from '../core/core'
import { CUE_END_TOLERANCE, isEmptyRange } from '../core/cue-range'

/** The timer wakes this much media time before the out point, and then asks the media clock. */
const EARLY_WAKE = 0.03
const CLOSE_RANGE = 0.06
const CLOSE_POLL_MS = 3
export const MEDIA_FAILED = '播放中断，请检查音频输出或重新点击播放'
/** The media error of a load that was given up on purpose. */
const LOAD_ABORTED = 1

/**
 * Keeps a deck honest while it plays: finds the out point on time, loops or ends the card there, and
 * answers the events of the media element. An event may arrive when the card has long started again,
 * so every handler reads the element's state and trusts nothing else.
 */
export function watchDeck(core: PlayerCore, id: string, deck: Deck): void {
  const { env, store, memory, library, moments, engine, ops } = core
  const { audio } = deck
  const isCurrent = () => !deck.disposed && engine.decks.get(id) === deck
  const latest = () => library.track(id) ?? deck.assetTrack
  const heard = () => trackForDeck(deck, ops.scheduledTrack(latest()))
  const isPrimary = () => store.get().playingId === id
  const loops = (track: Track) => track.loop && !isEmptyRange(track)

  const clearEnd = () => {
    deck.endTimer?.()
    deck.endTimer = null
  }

  function armCueEnd(): void {
    clearEnd()
    if (!isCurrent() || audio.paused || deck.waiting || deck.seekTransition?.phase === 'seeking') return
    const track = heard()
    const left = isEmptyRange(track) ? 0 : cueEnd(track) - deck.position
    if (left <= CUE_END_TOLERANCE) {
      reachCueBoundary(track)
      return
    }
    const rate = safePlaybackRate(audio.playbackRate)
    const ms = left > CLOSE_RANGE ? ((left - EARLY_WAKE) * 1000) / rate : CLOSE_POLL_MS
    deck.endTimer = env.timer(ms, armCueEnd)
  }

  function reachCueBoundary(track: Track): void {
    if (deck.stopRequest) {
      if (!audio.paused) deck.stopRequest.finish()
      return
    }
    if (!deck.playRequested || audio.paused || deck.isFadingOut) return
    if (loops(track)) {
      if (deck.seekTransition) return
      loopDeckSmoothly(deck, {
        current: isCurrent,
        track: heard,
        failed: () => ops.failPlayback(latest(), deck, '循环重播失败，请检查音频输出'),
      })
    } else {
      endCard(track)
    }
  }

  function beginPass(track: Track): void {
    scheduleCueEnvelope(deck, track)
    deck.appliedSettings = playbackSettingsKey(track, deck.loudnessEnabled)
  }

  function endCard(track: Track): void {
    const { generation } = deck
    const wasPrimary = isPrimary()
    deck.markerPlayback?.finish()
    deck.playRequested = false
    // In one go: what follows goes by records of this card, which are tidied away once it is silent.
    store.batch(() => {
      rewind(track)
      moments.tell('ended', { id, bus: deck.outputBus })
      if (wasPrimary) ops.handoffPrimary(id)
      void ops.advanceSequential(id, generation, wasPrimary)
    })
  }

  function rewind(track: Track): void {
    silenceDeck(deck)
    audio.pause()
    deck.moveTo(cueStart(track))
    ops.removePlaying(id)
  }

  deck.armCueEnd = armCueEnd
  deck.diagnosticCleanup = observeMediaDiagnostics(audio, () => {
    const { cueIn, cueOut } = latest()
    const { generation, pending, playRequested } = deck
    return { trackId: id, generation, pending, playRequested, cueIn, cueOut }
  })

  const on = (handler: () => void) => () => {
    if (isCurrent()) handler()
  }

  audio.ontimeupdate = on(() => {
    const track = heard()
    if (!audio.paused && deck.position >= cueEnd(track) - CUE_END_TOLERANCE) reachCueBoundary(track)
  })

  audio.onseeking = on(() => {
    if (isPrimary()) ops.transportChanged()
  })

  audio.onseeked = on(armCueEnd)

  audio.onplaying = on(() => {
    if (!deck.playRequested || audio.paused) return
    const track = heard()
    if (deck.waiting && !deck.pending && !deck.isFadingOut && !deck.seekTransition) {
      continueCueEnvelope(deck, track)
    }
    deck.waiting = false
    armCueEnd()
    deck.order = engine.nextPlayOrder()
    store.batch(() => {
      const { playbackFailures, playingIds } = store.get()
      if (playbackFailures.has(id)) {
        store.set({ playbackFailures: new Map([...playbackFailures].filter(([failed]) => failed !== id)) })
      }
      if (!playingIds.includes(id)) store.set({ playingIds: [...playingIds, id] })
      ops.transportChanged()
      ops.markDeckPlayed(id, deck)
    })
  })

  audio.onpause = on(() => {
    if (!audio.paused) return
    const unexpected =
      deck.playRequested && !deck.stopRequest && !deck.pending && !audio.ended && !deck.isFadingOut
    if (unexpected) keepInterrupted()
    clearEnd()
    ops.removePlaying(id)
    ops.transportChanged()
  })

  function keepInterrupted(): void {
    const track = latest()
    const position = deck.position
    recordPlaybackDiagnostic(
      'media.unexpected-pause',
      { trackId: id, position, readyState: audio.readyState },
      true,
    )
    deck.playRequested = false
    memory.pausedPlayback.set(id, { sourceUrl: deck.sourceUrl, position, outputBus: deck.outputBus })
    memory.resumePositions.set(id, position)
    ops.notify(`“${track.title}”播放意外暂停，可按播放键继续。`, 'error')
  }

  audio.onwaiting = on(() => {
    const stalled = audio.readyState < HTMLMediaElement.HAVE_FUTURE_DATA
    // A start or a seek waits for its data by itself.
    if (!deck.playRequested || deck.pending || deck.seekTransition) return
    if (audio.paused || !stalled || deck.isFadingOut) return
    deck.waiting = true
    clearEnd()
    // The media clock stands still, so a planned fade must not run down in silence.
    cancelRamp(deck)
    ops.transportChanged()
  })

  audio.onended = on(() => {
    if (!deck.playRequested || !audio.ended) return
    if (deck.stopRequest) return deck.stopRequest.finish()
    const track = heard()
    if (deck.isFadingOut) {
      deck.pending = false
      deck.playRequested = false
      deck.isFadingOut = false
      rewind(track)
      if (isPrimary()) ops.handoffPrimary(id)
    } else if (loops(track)) {
      replay(track)
    } else {
      endCard(track)
    }
  })

  function replay(track: Track): void {
    const { generation } = deck
    deck.markerPlayback?.loop()
    silenceDeck(deck)
    deck.moveTo(cueStart(track))
    beginPass(track)
    audio.play().catch(() => {
      if (isCurrent() && deck.generation === generation) {
        ops.failPlayback(latest(), deck, '循环重播失败，请检查音频输出')
      }
    })
  }

  audio.onerror = on(() => {
    // A start that is under way fails by itself.
    if (!deck.playRequested || deck.pending || !audio.error || audio.error.code === LOAD_ABORTED) return
    const wasPrimary = primaryOf(store.get(), deck.outputBus) === id
    ops.failPlayback(latest(), deck, MEDIA_FAILED)
    void ops.advanceAfterFailure(id, wasPrimary)
  })
}
