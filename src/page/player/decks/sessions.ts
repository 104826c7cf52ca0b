import { CUE_END_TOLERANCE, cueEnd } from '#shared/show/cue-range'
import { isAudioTrack } from '#shared/show/records'
import { PLAYBACK_LIMIT_MESSAGE } from '../../audio/capacity'
import type { Deck } from '../../audio/decks/deck'
import { isBusy, sounds } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { DeckFacts, SessionOps } from '../core/ops'
import type { PlaybackSession } from '../core/state'
import { abandonDeck } from './deck-start'

/** Who sounds, who is paused, who may start, and whom the transport follows. */
export function createSessions(core: PlayerCore): SessionOps {
  const { store, memory, library, engine, capacity, clock, ops } = core

  const sessions: SessionOps = {
    readDecks: () => [...engine.decks].map(([id, deck]) => deckFacts(id, deck)),

    reservePlaybackStart(tracks, exclusiveBuses) {
      const items = tracks.map((track) => ({ id: track.id, outputBus: ops.desiredOutputBus(track) }))
      const lease = capacity.reserve(items, exclusiveBuses)
      if (!lease) ops.notify(PLAYBACK_LIMIT_MESSAGE)
      return lease
    },

    readPlaybackSession(id, candidate) {
      const track = candidate ?? library.track(id)
      if (!id || !track || !isAudioTrack(track) || !track.src) return null
      const outputBus = ops.desiredOutputBus(track)
      const live = engine.decks.get(id)
      if (live?.stopRequest?.mode === 'rewind') return null
      const deck =
        live && !live.disposed && live.sourceUrl === track.src && live.outputBus === outputBus ? live : null
      const kept = memory.pausedPlayback.get(id)
      const paused = kept?.sourceUrl === track.src && kept.outputBus === outputBus ? kept : null
      const position = deck?.position ?? paused?.position ?? 0
      const session = { track, deck, position, outputBus }
      if (deck && !deck.audio.ended && (!deck.audio.paused || (!deck.pending && deck.playRequested))) {
        return { ...session, sounding: sounds(deck) }
      }
      if (!paused || position >= cueEnd(track) - CUE_END_TOLERANCE) return null
      return { ...session, sounding: false }
    },

    turnPrimary(id, seconds) {
      store.set({ playingId: id })
      clock.setPrimary(seconds)
      ops.transportChanged()
    },

    transportChanged() {
      store.set({ transportRevision: store.get().transportRevision + 1 })
    },

    removePlaying(id) {
      const { playingIds, transportMonitorId } = store.get()
      if (playingIds.includes(id)) store.set({ playingIds: playingIds.filter((other) => other !== id) })
      if (transportMonitorId === id && !ops.readPlaybackSession(id)) ops.setTransportMonitorId(null)
    },

    handoffPrimary(finishedId) {
      // The leading computer says which card leads.
      if (core.following.on.get()) return
      const candidates = new Set([...engine.decks.keys(), ...memory.pausedPlayback.keys()])
      candidates.delete(finishedId)
      const next = [...candidates]
        .filter((id) => memory.playbackLists.get(id)?.role !== 'marker')
        .map((id) => ops.readPlaybackSession(id))
        .filter((session) => session?.outputBus === 'main')
        .map((session) => session as PlaybackSession)
        .sort(soundingFirstThenLatest)[0]
      ops.turnPrimary(next?.track.id ?? null, next?.position ?? 0)
    },

    failPlayback(track, deck, message) {
      memory.pausedPlayback.delete(track.id)
      if (deck.disposed || engine.decks.get(track.id) !== deck) return
      abandonDeck(deck)
      ops.removePlaying(track.id)
      const { playingId, monitorPrimaryId, playbackFailures } = store.get()
      if (playingId === track.id) ops.handoffPrimary(track.id)
      if (monitorPrimaryId === track.id) store.set({ monitorPrimaryId: null })
      store.set({ playbackFailures: new Map(playbackFailures).set(track.id, message) })
      ops.notify(`"${track.title}"${message}`, 'error')
    },
  }
  return sessions
}

function deckFacts(id: string, deck: Deck): DeckFacts {
  const { outputBus: bus, position, generation, stopRequest: stop, seekTransition, audio } = deck
  const { currentTime } = deck.envelope.context
  return {
    id,
    bus,
    position,
    generation,
    phase: phaseOf(deck),
    seeking: seekTransition !== undefined || audio.seeking,
    stop: stop ? { mode: stop.mode, remaining: Math.max(0, stop.deadline - currentTime) } : null,
    fadeInUntil: deck.fadeIn?.until ?? 0,
  }
}

function phaseOf(deck: Deck): DeckFacts['phase'] {
  if (deck.pending) return 'starting'
  if (!sounds(deck)) return 'silent'
  return deck.waiting ? 'stalled' : 'sounding'
}

function soundingFirstThenLatest(a: PlaybackSession, b: PlaybackSession): number {
  const heard = (session: PlaybackSession) => Number(session.deck !== null && sounds(session.deck))
  return heard(b) - heard(a) || (b.deck?.order ?? 0) - (a.deck?.order ?? 0)
}

/** The decks that take one of the five places: an exclusive start's fading tails take none. */
export function* occupiedPlaces({ engine, memory }: Pick<PlayerCore, 'engine' | 'memory'>) {
  for (const [id, deck] of engine.decks) {
    const tail = deck.isFadingOut && memory.fadeTails.get(deck) === deck.generation
    if (isBusy(deck) && !tail) yield { id, outputBus: deck.outputBus }
  }
}

/** Whatever is remembered of a card goes with the card, and a paused position with its file and its bus. */
export function keepRecordsRight({ store, memory, library, seeks, ops }: PlayerCore): void {
  store.repair((before) => {
    const { projects, playingId, stopAfterPlayingIds } = store.get()
    if (projects === before.projects) return
    const marked = stopAfterPlayingIds.filter((id) => library.track(id))
    if (marked.length < stopAfterPlayingIds.length) store.set({ stopAfterPlayingIds: marked })
    seeks.prune(projects.flatMap((project) => project.tracks))
    for (const [id, paused] of memory.pausedPlayback) {
      const track = library.track(id)
      if (track?.src === paused.sourceUrl && ops.desiredOutputBus(track) === paused.outputBus) continue
      memory.pausedPlayback.delete(id)
      memory.resumePositions.delete(id)
      if (store.get().transportMonitorId === id) ops.setTransportMonitorId(null)
      if (playingId === id) ops.handoffPrimary(id)
    }
  })
}
