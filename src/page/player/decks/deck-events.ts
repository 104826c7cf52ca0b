import type { Deck } from '../../audio/decks/deck'
import { HAVE_FUTURE_DATA } from '../../audio/decks/deck'
import { cancelRamp, continueCueEnvelope } from '../../audio/decks/envelope'
import { observeMediaDiagnostics, recordPlaybackDiagnostic } from '../../diagnostics/diagnostics'
import type { PlayerCore } from '../core/core'
import { createCueEnd } from './cue-end'
import { deckCard } from './deck-card'

export const MEDIA_FAILED = '播放中断，请检查音频输出或重新点击播放'
/** The media error of a load that was given up on purpose. */
const LOAD_ABORTED = 1

/**
 * Keeps a deck honest while it plays: it answers the events of the media element. An event may arrive when the card
 * has long started again, so every handler reads the element's state and trusts nothing else.
 */
export function watchDeck(core: PlayerCore, id: string, deck: Deck): void {
  const { store, memory, engine, loopFiles, ops } = core
  const card = deckCard(core, id, deck)
  const end = createCueEnd(core, card)
  deck.armCueEnd = end.arm

  function playing(): void {
    if (!deck.playRequested || deck.audio.paused) return
    if (deck.waiting && !deck.pending && !deck.isFadingOut && !deck.seekTransition) {
      continueCueEnvelope(deck, card.heard())
    }
    deck.waiting = false
    end.arm()
    // It had come to its end already.
    if (!deck.playRequested) return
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
  }

  function paused(): void {
    const { audio, exchange } = deck
    // The file ends with the pass, and the next decoder takes over.
    if (!audio.paused || exchange?.certain) return
    const expected = deck.stopRequest || deck.pending || audio.ended || deck.isFadingOut
    if (deck.playRequested && !expected) keepInterrupted()
    end.disarm()
    ops.removePlaying(id)
    ops.transportChanged()
  }

  function keepInterrupted(): void {
    deck.pause()
    const { position, sourceUrl, outputBus } = deck
    const { readyState } = deck.audio
    recordPlaybackDiagnostic('media.unexpected-pause', { trackId: id, position, readyState }, true)
    deck.playRequested = false
    memory.pausedPlayback.set(id, { sourceUrl, position, outputBus })
    memory.resumePositions.set(id, position)
    ops.notify(`“${card.latest().title}”播放意外暂停，可按播放键继续。`, 'error')
  }

  function waiting(): void {
    const stalled = deck.audio.readyState < HAVE_FUTURE_DATA
    // A start or a seek waits for its data by itself.
    if (!deck.playRequested || deck.pending || deck.seekTransition) return
    if (deck.audio.paused || !stalled || deck.isFadingOut) return
    deck.waiting = true
    end.disarm()
    // The media clock stands still, so a planned fade must not run down in silence.
    cancelRamp(deck)
    ops.transportChanged()
  }

  function ended(): void {
    if (deck.playRequested && deck.audio.ended && !deck.exchange?.certain) end.fileEnded()
  }

  function failed(): void {
    const { error } = deck.audio
    if (error && deck.decoder.range) {
      loopFiles.giveUp(deck.sourceUrl)
      if (deck.playRequested && !deck.pending && !deck.stopRequest) {
        end.playFile()
        return
      }
    }
    // A start that is under way fails by itself.
    if (!deck.playRequested || deck.pending || !error || error.code === LOAD_ABORTED) return
    // It only fades to its stop.
    if (deck.stopRequest) {
      deck.stopRequest.finish()
      return
    }
    ops.failPlayback(card.latest(), deck, MEDIA_FAILED)
    void ops.advanceAfterFailure(id)
  }

  deck.listen = (audio) => {
    const on = (handler: () => void) => () => {
      if (card.isCurrent() && deck.audio === audio) handler()
    }
    audio.ontimeupdate = on(() => {
      if (!audio.paused && !deck.pending) end.arm()
    })
    audio.onseeking = on(() => {
      if (store.get().playingId === id) ops.transportChanged()
    })
    audio.onseeked = on(end.arm)
    audio.onplaying = on(playing)
    audio.onpause = on(paused)
    audio.onwaiting = on(waiting)
    audio.onended = on(ended)
    audio.onerror = on(failed)
    return observeMediaDiagnostics(audio, () => {
      const { cueIn, cueOut } = card.latest()
      const { generation, pending, playRequested } = deck
      return { trackId: id, generation, pending, playRequested, cueIn, cueOut }
    })
  }
  deck.stopListening = deck.listen(deck.audio)
}
