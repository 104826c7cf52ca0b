import { cueStart } from '#shared/show/cue-range'
import type { Deck, StopMode } from '../../audio/decks/deck'
import { disposeDeck, trimIdleDecks } from '../../audio/decks/disposal'
import { trackForDeck } from '../../audio/decks/gain'
import { isBusy } from '../../audio/decks/questions'
import { stopDeckWithFade } from '../../audio/decks/stopping'
import { BUSES, type PlayerCore, primaryOf } from '../core/core'
import type { Caller } from '../core/moments'
import type { StopOps } from '../core/ops'
import { abandonDeck } from './deck-start'

/** Stops of all kinds. What still waits to start is withdrawn first, and the decks come last. */
export function createStops(core: PlayerCore): StopOps {
  const { env, store, memory, library, moments, engine, clock, capacity, seeks, ops } = core

  const heard = (id: string, deck: Deck) => {
    // A card that its show has lost fades as it was.
    return trackForDeck(deck, ops.scheduledTrack(library.track(id) ?? deck.assetTrack))
  }

  const forget = (id: string) => {
    memory.pausedPlayback.delete(id)
    seeks.delete(id)
  }

  function leaveNavigation(): void {
    memory.navigationAttempt = null
    memory.navigationGeneration += 1
    memory.selectionPreload?.()
    memory.selectionPreload = null
  }

  /** Nothing may start, go on or be resumed after this; the decks themselves are still untouched. */
  function endEverything(): void {
    ops.withdrawStarts()
    for (const bus of BUSES) {
      const primary = primaryOf(store.get(), bus)
      if (primary) ops.retainSelectedProgress(primary, bus)
      memory.bus[bus].over = null
    }
    leaveNavigation()
    memory.resumePositions.clear()
    memory.pausedPlayback.clear()
    seeks.clear()
  }

  function tellStopAll(fade: number | undefined, by: Caller): void {
    const cards = [...engine.decks].map(([id, { outputBus }]) => ({ id, bus: outputBus }))
    moments.tell('command', { kind: 'stop all', by, cards, fade })
  }

  function leaveTransport(): void {
    store.set({ monitorPrimaryId: null })
    ops.setTransportMonitorId(null)
    ops.turnPrimary(null, 0)
  }

  function stopDeck(id: string, deck: Deck, mode: StopMode, seconds: number | undefined): void {
    const wasPaused = memory.pausedPlayback.has(id)
    const goesOn = !deck.audio.paused || (deck.playRequested && !deck.pending) || wasPaused
    const paused =
      mode === 'pause' && deck.stopRequest?.mode !== 'rewind' && goesOn
        ? { sourceUrl: deck.sourceUrl, position: deck.position, outputBus: deck.outputBus }
        : null
    if (paused) memory.pausedPlayback.set(id, paused)
    if (primaryOf(store.get(), deck.outputBus) === id) ops.retainSelectedProgress(id, deck.outputBus)

    const track = heard(id, deck)
    const ownFade = env.preferences.get().postFadeOut ? (track?.fadeOut ?? 0) : 0
    const finished = (how: StopMode) => {
      if (engine.decks.get(id) !== deck) return
      seeks.delete(id)
      const position = deck.position
      memory.resumePositions.set(id, position)
      if (paused && memory.pausedPlayback.get(id) === paused) {
        if (how === 'pause') memory.pausedPlayback.set(id, { ...paused, position })
        else memory.pausedPlayback.delete(id)
      }
      if (how === 'rewind') moments.tell('stopped', { id, bus: deck.outputBus })
      store.batch(() => {
        if (how === 'rewind' && store.get().monitorPrimaryId === id) store.set({ monitorPrimaryId: null })
        ops.removePlaying(id)
        if (store.get().playingId !== id) return
        if (how === 'rewind') ops.handoffPrimary(id)
        else ops.turnPrimary(id, position)
      })
    }
    stopDeckWithFade(deck, track, seconds ?? ownFade, mode, finished, seconds !== undefined)
  }

  function clearOvertakenMark(ids: readonly string[]): void {
    const attempt = memory.navigationAttempt
    if (!attempt || attempt.generation !== memory.navigationGeneration) return
    const { trackId } = attempt.anchor
    if (ids.includes(trackId) && !engine.decks.get(trackId)?.pending) ops.clearNavigationVisual()
  }

  return {
    fadeAndStopDeck(id) {
      forget(id)
      const deck = engine.decks.get(id)
      if (!deck) return
      const track = heard(id, deck)
      stopDeckWithFade(deck, track, track?.fadeOut ?? 0, 'rewind', () => {
        if (deck.disposed || engine.decks.get(id) !== deck) return
        seeks.delete(id)
        moments.tell('stopped', { id, bus: deck.outputBus })
        ops.removePlaying(id)
        if (store.get().playingId === id) ops.handoffPrimary(id)
      })
      memory.fadeTails.set(deck, deck.generation)
    },

    stopSelectedDecks(ids, mode, seconds, by = 'operator') {
      const cards = ids.map((id) => ({ id, bus: ops.deckOutputBus(id) }))
      moments.tell('command', { kind: 'stop', by, cards, mode, fade: seconds })
      capacity.cancel(ids)
      if (mode === 'rewind') ids.forEach(forget)
      for (const bus of BUSES) {
        if (cards.some((card) => card.bus === bus)) memory.bus[bus].commandGeneration += 1
      }
      store.batch(() => {
        for (const id of ids) {
          memory.inspections.delete(id)
          const deck = engine.decks.get(id)
          if (deck) stopDeck(id, deck, mode, seconds)
        }
        clearOvertakenMark(ids)
        ops.transportChanged()
      })
    },

    pauseAll(by) {
      const busy = [...engine.decks].filter(([, deck]) => isBusy(deck)).map(([id]) => id)
      ops.withdrawStarts()
      ops.stopSelectedDecks(busy, 'pause', undefined, by)
    },

    withdrawStarts() {
      const checking = memory.inspections.size > 0
      capacity.cancel()
      memory.inspections.clear()
      for (const bus of BUSES) memory.bus[bus].commandGeneration += 1
      ops.clearNavigationVisual()
      return checking
    },

    stopMonitorOutput() {
      for (const [id, paused] of memory.pausedPlayback) {
        if (paused.outputBus === 'monitor') memory.pausedPlayback.delete(id)
      }
      capacity.cancelBus('monitor')
      memory.monitorConfigGeneration += 1
      memory.bus.monitor.commandGeneration += 1
      memory.bus.monitor.over = null
      store.batch(() => {
        store.set({ monitorPrimaryId: null })
        ops.setTransportMonitorId(null)
        for (const [id, deck] of engine.decks) {
          if (deck.outputBus !== 'monitor') continue
          memory.pausedPlayback.delete(id)
          memory.resumePositions.set(id, deck.position)
          disposeDeck(deck)
          engine.decks.delete(id)
          ops.removePlaying(id)
        }
      })
      engine.disableMonitorOutput()
    },

    stopAll(by = 'operator') {
      tellStopAll(0, by)
      store.batch(() => {
        endEverything()
        for (const [id, deck] of engine.decks) {
          abandonDeck(deck)
          const track = library.track(id)
          deck.moveTo(track ? cueStart(track) : 0)
          moments.tell('stopped', { id, bus: deck.outputBus })
        }
        store.set({ playingIds: [] })
        clock.setTracks({})
        leaveTransport()
      })
      trimIdleDecks(engine.decks, memory.resumePositions, null)
    },

    fadeStopAll(seconds, by = 'operator') {
      tellStopAll(seconds, by)
      store.batch(() => {
        endEverything()
        ops.stopSelectedDecks([...engine.decks.keys()], 'rewind', seconds, by)
        leaveTransport()
      })
    },

    stopMainForSchedule() {
      const isOnMain = (id: string) => {
        const track = library.track(id)
        const bus = engine.decks.get(id)?.outputBus ?? (track && ops.desiredOutputBus(track))
        return bus !== 'monitor'
      }
      const ids = [...new Set([...engine.decks.keys(), ...memory.inspections.keys()])].filter(isOnMain)
      store.batch(() => {
        capacity.cancelBus('main')
        ops.stopSelectedDecks(ids, 'rewind', 0, 'schedule')
        leaveNavigation()
        for (const id of ids) memory.resumePositions.delete(id)
        ops.clearNavigationVisual()
        ops.cancelScheduledRun()
        ops.turnPrimary(null, 0)
      })
    },

    requestStopAll(by) {
      const { stopButtonFadeOut, stopButtonFadeOutSeconds } = env.preferences.get()
      if (stopButtonFadeOut) ops.fadeStopAll(stopButtonFadeOutSeconds, by)
      else ops.stopAll(by)
    },

    requestEscapeStopAll(by) {
      const { escapeFadeOut, escapeFadeOutSeconds } = env.preferences.get()
      if (escapeFadeOut) ops.fadeStopAll(escapeFadeOutSeconds, by)
      else ops.stopAll(by)
    },
  }
}
