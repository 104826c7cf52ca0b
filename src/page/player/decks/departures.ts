import { disposeDeck } from '../../audio/decks/disposal'
import { audioDeckInUse } from '../../audio/decks/questions'
import type { PlayerCore } from '../core/core'
import type { DepartureOps } from '../core/ops'

/** Lets go of cards that are deleted, and of decks whose file is replaced. No command of the operator: nothing fades. */
export function createDepartures({ store, memory, engine, capacity, seeks, ops }: PlayerCore): DepartureOps {
  function withdrawStart(id: string): void {
    capacity.cancel([id])
    memory.inspections.delete(id)
    if (memory.navigationAttempt?.anchor.trackId !== id) return
    memory.navigationAttempt = null
    memory.navigationGeneration += 1
    ops.clearNavigationVisual()
  }

  function letDeckGo(id: string): void {
    const deck = engine.decks.get(id)
    if (!deck) return
    engine.decks.delete(id)
    disposeDeck(deck)
    ops.removePlaying(id)
    if (store.get().monitorPrimaryId === id) store.set({ monitorPrimaryId: null })
  }

  function forget(id: string): void {
    memory.pausedPlayback.delete(id)
    memory.resumePositions.delete(id)
    memory.playbackLists.delete(id)
    memory.manualEnds.delete(id)
    seeks.delete(id)
  }

  function handOverFrom(ids: readonly string[]): void {
    const { playingId, transportMonitorId } = store.get()
    if (transportMonitorId && ids.includes(transportMonitorId)) ops.setTransportMonitorId(null)
    if (playingId && ids.includes(playingId)) ops.handoffPrimary(playingId)
  }

  return {
    isCardInUse(id) {
      const deck = engine.decks.get(id)
      return capacity.pendingIds().has(id) || (deck !== undefined && audioDeckInUse(deck))
    },

    isAnyCardInUse: () => capacity.pendingIds().size > 0 || [...engine.decks.values()].some(audioDeckInUse),

    letDecksGo(ids) {
      store.batch(() => {
        ids.forEach(letDeckGo)
        const primary = store.get().playingId
        if (primary && ids.includes(primary) && !ops.readPlaybackSession(primary)) ops.handoffPrimary(primary)
        ops.transportChanged()
      })
    },

    letCardsGo(ids) {
      store.batch(() => {
        for (const id of ids) {
          withdrawStart(id)
          letDeckGo(id)
          forget(id)
        }
        handOverFrom(ids)
        ops.transportChanged()
      })
    },
  }
}
