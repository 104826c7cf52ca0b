import { cueStart } from '#shared/show/cue-range'
import { isAudioTrack, type Track } from '#shared/show/records'
import { confirmPlaybackHistory } from '../../audio/decks/begin'
import { createDeck } from '../../audio/decks/create'
import type { Deck, OutputBus } from '../../audio/decks/deck'
import { disposeDeck } from '../../audio/decks/disposal'
import { keepForm } from '../../audio/decks/form'
import { trackForDeck } from '../../audio/decks/gain'
import type { PlayerCore } from '../core/core'
import type { DeckOps } from '../core/ops'
import { watchDeck } from './deck-events'
import { letIdleDecksGo } from './idle-decks'

const hasSource = (track: Track): track is Track & { src: string } => isAudioTrack(track) && !!track.src

/** Builds the decks of cards, and reuses those that still hold the card's file. */
export function createDecks(core: PlayerCore): DeckOps {
  const { audio, env, store, memory, guards, moments, engine, loopFiles, ops } = core

  const reusable = (deck: Deck, track: Track, bus: OutputBus) =>
    deck.sourceUrl === track.src &&
    deck.outputBus === bus &&
    !deck.audio.error &&
    !deck.disposed &&
    engine.isContextAlive()

  return {
    ensureDeck(card, requestedBus, by) {
      const track = ops.scheduledTrack(card)
      if (guards.start(track, 'waiting', by) || !hasSource(track)) return null
      const { id } = track
      const existing = engine.decks.get(id)
      const bus = requestedBus ?? existing?.outputBus ?? ops.desiredOutputBus(track)

      if (existing && reusable(existing, track, bus)) {
        existing.channelRouter?.setMode(track.channelMode)
        keepForm(loopFiles, existing, () => trackForDeck(existing, track), true)
        // Trimming starts with the deck that was not used for longest, which is the order of the map.
        engine.decks.delete(id)
        engine.decks.set(id, existing)
        ops.ensureMarkerPlayback(id, existing)
        return existing
      }
      // Only a start opens a deck on the monitor: it has confirmed the device.
      if (bus === 'monitor' && !requestedBus) return null

      if (existing) {
        memory.resumePositions.set(id, existing.position)
        engine.decks.delete(id)
        disposeDeck(existing)
        ops.removePlaying(id)
        if (bus === 'monitor' && store.get().playingId === id) ops.handoffPrimary(id)
      }
      loopFiles.prepare(track, true)
      const context = engine.ensureAudioEngine(ops.faderVolume())
      const deck = createDeck({
        audio,
        env,
        context,
        destination: bus === 'monitor' ? engine.getMonitorInput() : engine.masterGain!,
        outputBus: bus,
        track,
        range: track.loop ? loopFiles.rangeOf(track) : null,
        loudnessEnabled: core.soundRules.get().loudnessEnabled,
        position: memory.resumePositions.get(id) ?? cueStart(track),
      })
      watchDeck(core, id, deck)
      engine.decks.set(id, deck)
      ops.ensureMarkerPlayback(id, deck)
      letIdleDecksGo(core, id)
      return deck
    },

    markDeckPlayed(id, deck) {
      if (engine.decks.get(id) !== deck || !confirmPlaybackHistory(deck)) return
      memory.pausedPlayback.delete(id)
      moments.tell('sounding', {
        id,
        bus: deck.outputBus,
        from: memory.playbackLists.get(id)?.navigationScope,
      })
    },
  }
}
